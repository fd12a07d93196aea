/*
 * Edits the ordered element list of a matching filter. Both ways of adding pass through one length
 * check, so a list keeps the elements that fit.
 */
#include "PeerFabric/NANService/NANMatchingFilter.h"

namespace peerlink {

void NANMatchingFilter::append(ByteView element) {
  // An element of 32 bytes still fits; one of 33 is dropped without telling the caller.
  if (element.size() <= maximumFilterLength) elements_.push_back(copyOf(element));
}

void NANMatchingFilter::appendContentsOf(std::span<const ByteString> elements) {
  for (const auto& element : elements) append(element);
}

void NANMatchingFilter::remove(const ByteString& element) {
  const auto found = std::ranges::find(elements_, element);
  if (found != elements_.end()) elements_.erase(found);
}

std::string NANMatchingFilter::description() const { return fmt::format("<Matching {}>", type); }

}  // namespace peerlink
