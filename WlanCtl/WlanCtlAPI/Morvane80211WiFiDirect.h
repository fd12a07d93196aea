#pragma once

#include <stddef.h>
#include <stdint.h>

#include "platform/value/MorvaneValue.h"

#ifdef __cplusplus
extern "C" {
#endif

// Builders and parsers for Wi-Fi Direct. They keep no state, and any thread may call. Each gives 1 and writes its
// output, or gives 0 and leaves it alone. The caller frees a `uint8_t*` element, whose second byte tells its length,
// with `free`, and releases a `MorvaneValueRef`. A pointer must not be null unless it is called optional. Numbers are
// in the host's order, and addresses are six bytes.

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
  uint32_t duration;  ///< In microseconds, as are the next two.
  uint32_t interval;
  uint32_t startTime;
} P2PAbsenceDescriptor;

typedef struct {
  uint8_t index;
  uint8_t ctWindow;  ///< Below 128.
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
/// Data. The address is optional, and so are the listen class and channel, which count only together.
int P2PIEAllocProbeRequestIE(uint8_t deviceCapability, uint8_t groupCapability, const uint8_t* deviceAddress,
                             const uint8_t* listenClass, const uint8_t* listenChannel, MorvaneValueRef* element);
/// An array of data. `absence` and `clients` are optional.
int P2PIEAllocProbeRespIE(uint8_t deviceCapability, uint8_t groupCapability, uint16_t listenPeriod,
                          uint16_t listenInterval, const P2PNoticeOfAbsence* absence, const P2PDeviceInfo* device,
                          const P2PGroupClientList* clients, MorvaneValueRef* elements);
int P2PIEAllocAssocReqIE(uint8_t deviceCapability, uint8_t groupCapability, uint16_t listenPeriod,
                         uint16_t listenInterval, const P2PDeviceInfo* device, uint8_t** element);
/// Fills 17 bytes of the caller.
int P2PIEInitAssocRespIE(uint8_t* buffer, uint8_t status, uint16_t listenPeriod, uint16_t listenInterval);

// WPS elements. A UUID has 16 bytes; a manufacturer has at most 64, every other text at most 32.

/// All pointers to attributes are optional.
int P2PAllocWPSBeaconIE(uint8_t state, const uint8_t* apSetupLocked, const uint8_t* selectedRegistrar,
                        const uint16_t* devicePasswordID, const uint16_t* registrarConfigMethods, const uint8_t* uuid,
                        const uint8_t* rfBands, uint8_t** element);
/// An array of data. The four pointers behind `state` and `rfBands` are optional.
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

/// The maker's own peer-to-peer element. `serviceDiscovery` has 32 bytes; the address is optional.
int P2PAllocMorvaneIE(uint8_t capability1, uint8_t capability2, uint8_t capability3, uint16_t updateIndicator,
                      const uint8_t* serviceDiscovery, uint8_t bluetoothCapability1, uint8_t bluetoothCapability2,
                      uint8_t bluetoothCapability3, const uint8_t* deviceAddress, uint8_t** element);

// Frames, as data from the category on. Configuration timeouts count in 10 ms.

/// `channels` must have an entry.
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

/// The attributes of P2P elements, joined.
int P2PParseSubelements(const void* attributes, size_t length, MorvaneValueRef* result);
/// `subtypes` is data: the contents of the maker's peer-to-peer elements, joined.
int P2PParseMorvaneIESubtypeList(MorvaneValueRef subtypes, MorvaneValueRef* result);
/// "P2P_PUB_AF_KEY_SUBTYPE", "P2P_PUB_AF_KEY_TOKEN" and, with the attributes, "P2P_PUB_AF_KEY_P2P_ELEMS".
int P2PParseInvitationRequest(const void* frame, size_t length, MorvaneValueRef* result);
int P2PParseInvitationResponse(const void* frame, size_t length, MorvaneValueRef* result);

/// Of the low byte. The text is constant and belongs to the library.
const char* P2PStatusCodeToString(uint32_t status);

// Service discovery, in GAS frames. `services` is an array of dictionaries with "P2P_SERVICE_TLV_PROTO_TYPE",
// "P2P_SERVICE_TLV_TRANS_ID", in a response "P2P_SERVICE_TLV_STATUS_CODE", and optionally "P2P_SERVICE_TLV_DATA". The
// maker's own requests have "MORVANE_SERVICE_TLV_DATA_TYPE", "MORVANE_SERVICE_TLV_KEY_TRANS_ID" and
// "MORVANE_SERVICE_TLV_KEY_DATA" instead.

int P2PAllocInitialReqFrm(uint8_t dialogToken, uint16_t updateIndicator, MorvaneValueRef services,
                          MorvaneValueRef* frame);
int MorvaneAllocInitialReqFrm(uint8_t dialogToken, uint16_t updateIndicator, MorvaneValueRef services,
                              MorvaneValueRef* frame);
/// At most 1800 bytes. Without `services`, which is optional, it tells the peer to come back.
int P2PAllocInitialRespFrm(uint8_t dialogToken, uint16_t status, uint16_t updateIndicator, MorvaneValueRef services,
                           MorvaneValueRef* frame);
/// A comeback response without content.
int P2PAllocComebackResp(uint8_t dialogToken, uint16_t status, MorvaneValueRef* frame);
/// An array: the initial response that tells the peer to come back, then the fragments.
int P2PAllocComebackRespList(uint8_t dialogToken, uint16_t status, uint16_t updateIndicator, MorvaneValueRef services,
                             MorvaneValueRef* frames);
/// An array: one initial response if all fits into it, else as the last.
int P2PAllocServiceDiscoveryResp(uint8_t dialogToken, uint16_t status, uint16_t updateIndicator,
                                 MorvaneValueRef services, MorvaneValueRef* frames);
/// Fills 3 bytes of the caller.
void P2PInitComebackReq(uint8_t* buffer, uint8_t dialogToken);

int P2PParseGASInitialRequestFrame(const void* frame, size_t length, MorvaneValueRef* result);
int MorvaneParseGASInitialRequestFrame(const void* frame, size_t length, MorvaneValueRef* result);
int P2PParseGASInitialResponseFrame(const void* frame, size_t length, MorvaneValueRef* result);
int P2PParseComebackRequest(const void* frame, size_t length, MorvaneValueRef* result);
/// `hasMoreFragments`, which is optional, is set for every comeback response, also one that is then refused.
int P2PParseComebackResponse(const void* frame, size_t length, uint8_t* hasMoreFragments, MorvaneValueRef* result);
/// Joins an array of the results of `P2PParseComebackResponse`, all of them and in order, as if one frame had come.
int P2PParseComebackResponseFragmentList(MorvaneValueRef fragments, MorvaneValueRef* result);

#ifdef __cplusplus
}
#endif
