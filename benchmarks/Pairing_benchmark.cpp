// The work of a paired, secured set-up against the cryptography that it cannot do without. All of it runs in the
// simulation, where waiting takes no time, and counts the work of the two machines together.

#include <benchmark/benchmark.h>

#include "PeerFabric/Keys/Derivation.h"
#include "PeerFabric/Pairing/LongTermPairingKeys.h"
#include "PeerFabric/Pairing/MorvaneCredstore.h"
#include "platform/crypto/AES.h"
#include "standins/credsync/CredentialSync.h"
#include "testing/Node.h"

namespace peerlink {
namespace {

using benchmark::DoNotOptimize;

/// One side's share: the token, one ECDH, the exchange keys, the PMK, and one proof made and one checked.
void bareSide(const P256PrivateKey& identity, const P256PrivateKey& oweKey, const P256PublicKey& peerKey) {
  using namespace platform::crypto;
  const auto secret = oweKey.sharedSecret(peerKey);
  for (const std::size_t length : {32, 192, 32})
    DoNotOptimize(hkdfSHA256({secret.bytes()}, peerKey.raw(), "label", length));
  const auto signature = identity.sign(peerKey.raw());
  DoNotOptimize(identity.publicKey().isValidSignature(signature, peerKey.raw()));
  for (int each = 0; each < 2; ++each) {
    DoNotOptimize(hmac(HashFunction::sha256, secret.bytes(), signature.raw));
    DoNotOptimize(openGCM(secret, sealGCM(secret, signature.raw)));
  }
}

void bareCryptography(benchmark::State& state) {
  const platform::Simulation simulation;
  const auto identity = P256PrivateKey::generate(), publisher = P256PrivateKey::generate();
  for (auto _ : state) {
    const auto subscriber = P256PrivateKey::generate();
    bareSide(identity, subscriber, publisher.publicKey());
    bareSide(identity, publisher, subscriber.publicKey());
  }
}

/// The daemons' share of pairing without any transport: loading the subscriber's keys, and the exchange with both PMKs.
void exchangeAlone(benchmark::State& state) {
  const platform::Simulation simulation;
  const auto bobs = *NANServiceName::validate("bob"), alices = *NANServiceName::validate("alice");
  const auto storage = std::make_shared<MorvaneCredstore>();
  const LongTermPairingKeyStore store{storage};
  const auto alice = store.keys(alices, true).value();
  storage->storePublicIdentity(alice.myIdentity.publicIdentity(), bobs, true);
  storage->storePublicIdentity(store.keys(bobs, true)->myIdentity.publicIdentity(), alices, true);
  const auto publisher = OWEKeys::generate();
  const NANGenericServiceProtocol info{
      .instanceName = "Kitchen",
      .vendorAttribute = NANCustomAttributes{.publicKey = publisher.publicKey(),
                                             .publisherAuthenticationToken = alice.authenticationToken(publisher, {})}};

  for (auto _ : state) {
    const auto subscriber = OWEKeys::generate();
    const auto request =
        store.keys(bobs, false)->generateAuthenticationRequest({}, info, {subscriber, {}, info}).value();
    const auto response = alice.generateAuthenticationResponse({}, request.message, {publisher, {}, info}).value();
    DoNotOptimize(
        LongTermPairingKeys::verifyAuthenticationResponse(response.message, request.responseKeys, subscriber).value());
  }
}

/// From the client's subscribe until its datapath is up: the connections, both daemons and both radios. Without pairing
/// the same steps lead to a datapath with an OWE key.
void subscribeToDatapath(benchmark::State& state, hopkit::WiFiAwareAuthenticationType type) {
  platform::Simulation simulation;
  Node alice{simulation, "alice"}, bob{simulation, "bob"};
  const Publication chat{{"chat", {{.instanceName = "Kitchen"}}, {}, type}, alice.client.queue};
  const Subscription keepsNANOn{{"other"}, bob.client.queue};
  bob.daemon().run([] { LongTermPairingKeyStore{}.ensureKeys(*NANServiceName::validate("chat")); });
  simulation.runFor(10s);
  credsync::synchronize(std::array{&alice.daemon(), &bob.daemon()});

  for (auto _ : state) {
    {
      const Subscription search{{"chat", {}, {}, type}, bob.client.queue};
      if (!simulation.runUntil([&] { return !search.found.empty(); })) return state.SkipWithError("nothing was found");
      const DataLink link{{.discoveryResult = search.found.front()}, bob.client.queue};
      if (!simulation.runUntil([&] { return link.isUp(); })) return state.SkipWithError("no datapath came up");
      state.PauseTiming();
    }
    simulation.runFor(1s);
    state.ResumeTiming();
  }
}

BENCHMARK(bareCryptography)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK(exchangeAlone)->Unit(benchmark::kMicrosecond)->UseRealTime();
BENCHMARK_CAPTURE(subscribeToDatapath, paired, hopkit::WiFiAwareAuthenticationType::credstore)
    ->Unit(benchmark::kMicrosecond)
    ->UseRealTime();
BENCHMARK_CAPTURE(subscribeToDatapath, unpaired, hopkit::WiFiAwareAuthenticationType::none)
    ->Unit(benchmark::kMicrosecond)
    ->UseRealTime();

}  // namespace
}  // namespace peerlink
