#pragma once

#include <stddef.h>
#include <stdint.h>

#include "platform/value/MorvaneValue.h"

#ifdef __cplusplus
extern "C" {
#endif

// These are builders and parsers for Wi-Fi Direct (P2P). They keep no state, and any thread may call them. Each returns
// 1 and writes its output, or returns 0 and leaves the output unchanged. The caller frees a `uint8_t*` element (its
// second byte gives its length) with `free`, and releases a `MorvaneValueRef`. A pointer must not be null unless it is
// called optional. Numbers are in host byte order, and addresses have six bytes.

typedef struct {
  uint16_t category;
  uint8_t oui[4];
  uint16_t subcategory;
} P2PDeviceType;

typedef struct {
  uint8_t address[6];
  uint16_t configMethods;
  P2PDeviceType primaryType;
  uint8_t secondaryTypeCount;
  const P2PDeviceType* secondaryTypes;
  uint16_t nameLength;
  const char* name;
} P2PDeviceInfo;

typedef struct {
  uint8_t deviceAddress[6];
  uint8_t interfaceAddress[6];
  uint8_t deviceCapability;
  uint16_t configMethods;
  P2PDeviceType primaryType;
  uint8_t secondaryTypeCount;
  const P2PDeviceType* secondaryTypes;
  uint16_t nameLength;
  const char* name;
} P2PGroupClient;

typedef struct {
  size_t count;
  const P2PGroupClient* clients;
} P2PGroupClientList;

typedef struct {
  uint8_t countOrType;
  uint32_t duration;  ///< Duration, interval and start time are in microseconds.
  uint32_t interval;
  uint32_t startTime;
} P2PAbsenceDescriptor;

typedef struct {
  uint8_t index;
  uint8_t ctWindow;  ///< The client traffic window (CTWindow) must be below 128.
  uint8_t opportunisticPowerSave;
  size_t descriptorCount;
  const P2PAbsenceDescriptor* descriptors;
} P2PNoticeOfAbsence;

typedef struct {
  uint8_t operatingClass;
  uint8_t channelCount;
  const uint8_t* channels;
} P2PChannelEntry;

typedef struct {
  uint8_t country[3];
  size_t entryCount;
  const P2PChannelEntry* entries;
} P2PChannelList;

typedef struct {
  uint8_t country[3];
  uint8_t operatingClass;
  uint8_t channel;
} P2POperatingChannel;

// P2P elements. All but the probe response must fit into one element.

/// `absence` is optional.
int P2PIEAllocBeaconIE(uint8_t deviceCapability, uint8_t groupCapability, const uint8_t* deviceAddress,
                       const P2PNoticeOfAbsence* absence, uint8_t** element);
/// The result is data. The address is optional. So are the listen class and channel, which are used only if both are
/// given.
int P2PIEAllocProbeRequestIE(uint8_t deviceCapability, uint8_t groupCapability, const uint8_t* deviceAddress,
                             const uint8_t* listenClass, const uint8_t* listenChannel, MorvaneValueRef* element);
/// The result is an array of data. `absence` and `clients` are optional.
int P2PIEAllocProbeRespIE(uint8_t deviceCapability, uint8_t groupCapability, uint16_t listenPeriod,
                          uint16_t listenInterval, const P2PNoticeOfAbsence* absence, const P2PDeviceInfo* device,
                          const P2PGroupClientList* clients, MorvaneValueRef* elements);
int P2PIEAllocAssocReqIE(uint8_t deviceCapability, uint8_t groupCapability, uint16_t listenPeriod,
                         uint16_t listenInterval, const P2PDeviceInfo* device, uint8_t** element);
/// Writes 17 bytes into `buffer`.
int P2PIEInitAssocRespIE(uint8_t* buffer, uint8_t status, uint16_t listenPeriod, uint16_t listenInterval);

// Wi-Fi Protected Setup (WPS) elements. A UUID has 16 bytes, a manufacturer at most 64, and every other text at most
// 32.

/// All pointers to attributes are optional.
int P2PAllocWPSBeaconIE(uint8_t state, const uint8_t* apSetupLocked, const uint8_t* selectedRegistrar,
                        const uint16_t* devicePasswordID, const uint16_t* registrarConfigMethods, const uint8_t* uuid,
                        const uint8_t* rfBands, uint8_t** element);
/// The result is an array of data. `rfBands` and the four pointers that follow `state` are optional.
int P2PAllocWPSProbeResponseIE(uint8_t state, const uint8_t* apSetupLocked, const uint8_t* selectedRegistrar,
                               const uint16_t* devicePasswordID, const uint16_t* registrarConfigMethods,
                               uint8_t responseType, const uint8_t* uuid, const char* manufacturer,
                               const char* modelName, const char* modelNumber, const char* serialNumber,
                               const P2PDeviceType* primaryType, const char* deviceName, uint16_t configMethods,
                               const uint8_t* rfBands, MorvaneValueRef* elements);
/// `deviceName` is optional.
int P2PAllocWPSProbeReqIE(uint8_t requestType, uint16_t configMethods, const uint8_t* uuid,
                          const P2PDeviceType* primaryType, uint8_t rfBands, uint16_t associationState,
                          uint16_t configurationError, uint16_t devicePasswordID, const char* deviceName,
                          uint8_t** element);
int P2PAllocWPSAssocReqIE(uint8_t requestType, uint8_t** element);
int P2PAllocWPSAssocRespIE(uint8_t responseType, uint8_t** element);

/// Builds the Morvane peer-to-peer vendor element. `serviceDiscovery` has 32 bytes; the address is optional.
int P2PAllocMorvaneIE(uint8_t capability1, uint8_t capability2, uint8_t capability3, uint16_t updateIndicator,
                      const uint8_t* serviceDiscovery, uint8_t bluetoothCapability1, uint8_t bluetoothCapability2,
                      uint8_t bluetoothCapability3, const uint8_t* deviceAddress, uint8_t** element);

// Each frame is returned as data that starts at the category field. Configuration timeouts are in units of 10 ms.

/// Builds a group owner (GO) negotiation request. `channels` must have at least one entry.
int P2PAllocGONegReqFrm(uint8_t dialogToken, uint8_t deviceCapability, uint8_t groupCapability, uint8_t intent,
                        uint8_t ownerTimeout, uint8_t clientTimeout, uint8_t listenClass, uint8_t listenChannel,
                        const uint8_t* interfaceAddress, const P2PChannelList* channels, const P2PDeviceInfo* device,
                        MorvaneValueRef* frame);
/// `operatingChannel` and `groupBSSID` are optional. `channels` must have an entry, and the SSID 1 to 32 bytes.
int P2PAllocInvitationRequest(uint8_t dialogToken, uint8_t ownerTimeout, uint8_t clientTimeout, uint8_t flags,
                              const P2POperatingChannel* operatingChannel, const uint8_t* groupBSSID,
                              const P2PChannelList* channels, const uint8_t* groupAddress, const uint8_t* ssid,
                              size_t ssidLength, const P2PDeviceInfo* device, MorvaneValueRef* frame);
/// The three pointers are optional, but status 0 needs `channels`.
int P2PAllocInvitationResponse(uint8_t dialogToken, uint8_t status, uint8_t ownerTimeout, uint8_t clientTimeout,
                               const P2POperatingChannel* operatingChannel, const uint8_t* groupBSSID,
                               const P2PChannelList* channels, MorvaneValueRef* frame);

// Parsers. Each result is a dictionary.

/// `attributes` is the joined contents of all P2P elements.
int P2PParseSubelements(const void* attributes, size_t length, MorvaneValueRef* result);
/// `subtypes` is data: the joined contents of all Morvane peer-to-peer elements.
int P2PParseMorvaneIESubtypeList(MorvaneValueRef subtypes, MorvaneValueRef* result);
/// These set "P2P_PUB_AF_KEY_SUBTYPE", "P2P_PUB_AF_KEY_TOKEN" and, for the attributes, "P2P_PUB_AF_KEY_P2P_ELEMS".
int P2PParseInvitationRequest(const void* frame, size_t length, MorvaneValueRef* result);
int P2PParseInvitationResponse(const void* frame, size_t length, MorvaneValueRef* result);

/// Only the low byte of `status` is used. The text is constant and belongs to the library.
const char* P2PStatusCodeToString(uint32_t status);

// Service discovery travels in Generic Advertisement Service (GAS) frames. `services` is an array of dictionaries with
// "P2P_SERVICE_TLV_PROTO_TYPE", "P2P_SERVICE_TLV_TRANS_ID", in a response "P2P_SERVICE_TLV_STATUS_CODE", and optionally
// "P2P_SERVICE_TLV_DATA". Morvane requests have "MORVANE_SERVICE_TLV_DATA_TYPE", "MORVANE_SERVICE_TLV_KEY_TRANS_ID" and
// "MORVANE_SERVICE_TLV_KEY_DATA" instead.

int P2PAllocInitialReqFrm(uint8_t dialogToken, uint16_t updateIndicator, MorvaneValueRef services,
                          MorvaneValueRef* frame);
int MorvaneAllocInitialReqFrm(uint8_t dialogToken, uint16_t updateIndicator, MorvaneValueRef services,
                              MorvaneValueRef* frame);
/// The frame has at most 1800 bytes. If `services` is null, the frame tells the peer to send a comeback request.
int P2PAllocInitialRespFrm(uint8_t dialogToken, uint16_t status, uint16_t updateIndicator, MorvaneValueRef services,
                           MorvaneValueRef* frame);
/// Builds a comeback response without content.
int P2PAllocComebackResp(uint8_t dialogToken, uint16_t status, MorvaneValueRef* frame);
/// The result is an array: an initial response that tells the peer to come back, followed by the fragments.
int P2PAllocComebackRespList(uint8_t dialogToken, uint16_t status, uint16_t updateIndicator, MorvaneValueRef services,
                             MorvaneValueRef* frames);
/// The result is an array with one initial response if everything fits, and otherwise that of
/// `P2PAllocComebackRespList`.
int P2PAllocServiceDiscoveryResp(uint8_t dialogToken, uint16_t status, uint16_t updateIndicator,
                                 MorvaneValueRef services, MorvaneValueRef* frames);
/// Writes 3 bytes into `buffer`.
void P2PInitComebackReq(uint8_t* buffer, uint8_t dialogToken);

int P2PParseGASInitialRequestFrame(const void* frame, size_t length, MorvaneValueRef* result);
int MorvaneParseGASInitialRequestFrame(const void* frame, size_t length, MorvaneValueRef* result);
int P2PParseGASInitialResponseFrame(const void* frame, size_t length, MorvaneValueRef* result);
int P2PParseComebackRequest(const void* frame, size_t length, MorvaneValueRef* result);
/// `hasMoreFragments` is optional. It is set for every comeback response, even one that is then refused.
int P2PParseComebackResponse(const void* frame, size_t length, uint8_t* hasMoreFragments, MorvaneValueRef* result);
/// Reassembles a response. `fragments` is an array of all results of `P2PParseComebackResponse`, in order.
int P2PParseComebackResponseFragmentList(MorvaneValueRef fragments, MorvaneValueRef* result);

#ifdef __cplusplus
}
#endif
