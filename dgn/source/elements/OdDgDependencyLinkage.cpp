/*
 * Reads and writes the roots that an element depends on, and finds such a linkage by its
 * application key. One pass serves both directions, so the order of the filer calls is the layout
 * of the record. The flags word gives the kind of the roots, which decides how each root is laid
 * out; a root that is a point lays itself out by its own type byte.
 */
#include "dgn/source/elements/OdDgDependencyLinkage.h"

#include "dgn/source/elements/OdDgElement.h"
#include "dgn/source/elements/OdDgReferenceVisitor.h"

ODRX_DEFINE(OdDgDependencyLinkage)

namespace {

// Bytes that a record leaves free.
void zeros(OdDgFiler& f, size_t n) {
  // Bytes read land here and are dropped; on writing, zeros go out. n must stay within the 24
  // bytes; the widest gap below is 14.
  uint8_t free[24] = {};
  f.bytes(free, n);
}

}  // namespace

void OdDgAssocPointRoot::fields(OdDgFiler& f) {
  f.u8(type);
  switch (type) {
    case kLinear:
    case kProjection:
    case kMultiline:
    case kArc:
    case kOrigin:
    case kBSplineCurve:
    case kBSplineSurface:
    case kIntersect:
      zeros(f, 1);
      break;
    case kIntersect2:
      f.u8(index);
      break;
    case kMeshVertex:
    case kMeshEdge:
      zeros(f, 3);
      break;
    default:
      f.bytes(unknown_, sizeof unknown_);
      if (f.reading()) {
        // unknown_ starts at byte 1 of the root, so offsets 7 and 15 are bytes 8 and 16, where the
        // known types have the same two ids.
        std::memcpy(&elementId, unknown_ + 7, 8);
        std::memcpy(&refAttachmentId, unknown_ + 15, 8);
      }
      return;
  }

  // Bytes 2 to 7.
  if (type == kLinear) {
    f.u16(vertex), f.u16(numerator), f.u16(divisor);
    // Keeps numerator / divisor defined when the record holds 0.
    if (!divisor) divisor = 1;
  } else if (type == kProjection) {
    f.u16(vertex), f.u16(numerator), zeros(f, 2);
  } else if (type == kMultiline) {
    f.u16(vertex);
    // index fills the low byte, the flags bits 8 and 9: index 3 with flag1 gives 0x0103.
    uint16_t bits = uint16_t(index | flag1 << 8 | flag2 << 9);
    f.u16(bits);
    index = uint8_t(bits), flag1 = bits & 0x100, flag2 = bits & 0x200;
    zeros(f, 2);
  } else if (type == kArc || type == kOrigin) {
    f.i16(option), zeros(f, 4);
  } else if (type == kIntersect) {
    f.u8(index), zeros(f, 5);
  } else if (type == kIntersect2) {
    f.u8(index1), f.u8(index2), f.u16(value1), f.u16(value2);
  } else if (type == kMeshVertex || type == kMeshEdge) {
    f.u32(meshIndex);
  } else {
    zeros(f, 6);
  }

  f.u64(elementId);
  f.u64(refAttachmentId);
  if (type == kIntersect || type == kIntersect2) {
    f.u64(secondElementId);
    f.u64(secondRefAttachmentId);
  } else if (type == kLinear) {
    f.u16(auxCount), zeros(f, 14);
  } else if (type == kMeshVertex || type == kMeshEdge) {
    f.real(parameter), f.u32(auxIndex), zeros(f, 4);
  } else if (type == kMultiline) {
    f.real(parameter), f.u16(auxCount), zeros(f, 6);
  } else if (type == kBSplineSurface) {
    f.real(parameter), f.real(parameter2), zeros(f, 4);
  } else {
    f.real(parameter), zeros(f, 8);
  }
}

void OdDgDependencyLinkage::fields(OdDgFiler& f) {
  f.u16(applicationKey);
  f.u16(applicationValue);
  // copyOption takes bits 8 and 9, rootKind bits 10 to 13: option 1 with kAssocPoint gives 0x0900
  // when otherFlags is 0.
  uint16_t flags = uint16_t((otherFlags & 0xC0FF) | (copyOption & 3) << 8 | rootKind << 10);
  f.u16(flags);
  otherFlags = flags;
  copyOption = flags >> 8 & 3;
  rootKind = RootKind(flags >> 10 & 15);
  // Has to come before the roots, whose layout hangs on the kind.
  if (rootKind > kPath) throw OdError(eInvalidInput);
  uint64_t count = roots.size();
  f.u16(count);
  f.list(roots, count, 8, [this, &f](Root& r) {
    if (rootKind == kPath) {
      uint64_t length = r.path.size(), reserved = 0;
      f.u32(length);
      f.u32(reserved);
      f.real(r.value);
      f.list(r.path, length, 8, [&f](uint64_t& id) { f.u64(id); });
      return;
    }
    if (rootKind == kAssocPoint || rootKind == kAssocPointI)
      r.point.fields(f);
    else
      f.u64(r.elementId);
    if (rootKind == kAssocPointI) f.i32(r.integer1), f.i32(r.integer2);
    // The value precedes the attachment id: kFarElementIdV is id, value, attachment, 24 bytes.
    if (rootKind == kElementIdV || rootKind == kFarElementIdV) f.real(r.value);
    if (rootKind == kFarElementId || rootKind == kFarElementIdV) f.u64(r.refAttachmentId);
  });
}

void OdDgDependencyLinkage::references(OdDgReferenceVisitor& v) {
  for (Root& r : roots) {
    // The kind isn't asked; ids that a root doesn't use are 0 and are skipped.
    for (uint64_t* id :
         {&r.elementId, &r.refAttachmentId, &r.point.elementId, &r.point.refAttachmentId,
          &r.point.secondElementId, &r.point.secondRefAttachmentId})
      if (*id) v.element(*id);
    for (uint64_t& id : r.path) v.element(id);
  }
}

OdSmartPtr<OdDgDependencyLinkage> findDependencyLinkage(const OdDgElement& element, uint16_t key,
                                                        int value) {
  for (const OdDgAttributeLinkagePtr& l : element.getLinkages(OdDgDependencyLinkage::kPrimaryId)) {
    // The cast needs exactly this class, so another one under the same id is passed over.
    if (l->isA() != OdDgDependencyLinkage::desc()) continue;
    auto& d = static_cast<OdDgDependencyLinkage&>(*l);
    if (d.applicationKey == key && (value < 0 || d.applicationValue == value)) return &d;
  }
  return nullptr;
}
