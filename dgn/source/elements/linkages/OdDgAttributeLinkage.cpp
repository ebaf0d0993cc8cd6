/*
 * Turns the stored bytes of a linkage into an object and back. A table of creators, keyed by
 * linkage id, picks the class; fields() then reads or writes the payload, and whatever lies behind
 * those fields travels along in tail_. A payload that no creator takes, or that fails while being
 * read, becomes a proxy that keeps its bytes under the same id.
 */
#include "dgn/source/elements/linkages/OdDgAttributeLinkage.h"

#include <algorithm>
#include <unordered_map>

ODRX_DEFINE(OdDgAttributeLinkage)
ODRX_DEFINE(OdDgProxyLinkage)

static std::unordered_map<uint16_t, OdDgLinkageCreator>& creators() {
  // Allocated on first use and never destroyed, so creators can be registered or looked up at any
  // point of start or exit.
  static auto* map = new std::unordered_map<uint16_t, OdDgLinkageCreator>;
  return *map;
}

void OdDgAttributeLinkage::read(const LinkageMap::Linkage& from, OdDgDatabase* database) {
  OdDgFiler f(from.payload(), OdDgFiler::kFile, database);
  fields(f);
  header_ = from.header();
  tail_.clear();
  const OdByteReader rest = f.in().slice(f.tell(), f.left());
  const uint8_t* end = rest.data() + rest.size();
  // Bytes behind the fields that are all zero count as padding and are dropped; a single nonzero
  // byte keeps the whole rest.
  if (std::any_of(rest.data(), end, [](uint8_t b) { return b; })) tail_.assign(rest.data(), end);
}

std::vector<uint8_t> OdDgAttributeLinkage::getData() {
  OdByteWriter out;
  OdDgFiler f(out);
  fields(f);
  out.put(tail_.data(), tail_.size());
  return std::move(out.bytes);
}

OdDgAttributeLinkageHeader OdDgAttributeLinkage::getHeader(bool withSize) {
  OdDgAttributeLinkageHeader header(header_.getRawWord() & 0xFFFF);
  header.setLinkageId(getPrimaryId());
  if (withSize) header.setDataSize(getData().size() + header.getOwnSize());
  return header;
}

void OdDgAttributeLinkage::setHeaderFlags(const OdDgAttributeLinkageHeader& from) {
  header_.setBit15(from.getBit15());
  header_.setModifiedBit(from.isModified());
}

bool OdDgAttributeLinkage::endsBefore(OdDgFiler& f, uint64_t size) {
  if (!f.reading() || f.left() >= size) return false;
  // Skipping what is left ends the payload here, so read() finds no tail in it.
  f.in().skip(f.left());
  return true;
}

OdDgLinkageCreator LinkageFactoryMap::registerCreator(uint16_t id, OdDgLinkageCreator creator) {
  // A new id gets a null entry here, and removal leaves one too, hence the null test in
  // createLinkage().
  OdDgLinkageCreator& entry = creators()[id];
  std::swap(entry, creator);
  return creator;
}

void LinkageFactoryMap::clear() { creators().clear(); }

OdDgAttributeLinkagePtr LinkageFactoryMap::createLinkage(const LinkageMap::Linkage& from,
                                                         OdDgDatabase* database) {
  const auto it = creators().find(from.id);
  if (it != creators().end() && it->second) {
    try {
      if (OdDgAttributeLinkagePtr made = it->second(from.payload())) {
        made->read(from, database);
        return made;
      }
    } catch (const OdError&) {
      // Its bytes survive as a proxy.
    }
  }
  OdDgAttributeLinkagePtr proxy = odNew<OdDgProxyLinkage>(from.id);
  proxy->read(from, database);
  return proxy;
}

const OdDgAttributeLinkage& LinkageFactoryMap::decoded(const LinkageMap::Linkage& from,
                                                       OdDgDatabase* database) {
  if (!from.decoded) from.decoded = createLinkage(from, database);
  return static_cast<const OdDgAttributeLinkage&>(*from.decoded);
}
