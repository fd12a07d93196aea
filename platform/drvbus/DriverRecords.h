#pragma once

/// The records that the driver exchanges with the radio library and the daemon, in host byte order.
///
/// Padding is spelled out as `pad` members, so that a record built with braces is zero in every byte that it does not
/// name. Boolean fields are bytes and enumerated fields may hold any number: what a driver writes is not trusted.

#include "platform/drvbus/DiagnosticRecords.h"
#include "platform/drvbus/DriverCodes.h"
#include "platform/drvbus/FennelRecords.h"
#include "platform/drvbus/FennelStatisticsRecords.h"
#include "platform/drvbus/GASRecords.h"
#include "platform/drvbus/InfrastructureRecords.h"
#include "platform/drvbus/InterfaceRecords.h"
#include "platform/drvbus/LinkRecords.h"
#include "platform/drvbus/NANEventRecords.h"
#include "platform/drvbus/NANRequestRecords.h"
#include "platform/drvbus/NANStatisticsRecord.h"
#include "platform/drvbus/RangingRecords.h"
#include "platform/drvbus/ScanRecords.h"
