// Streams and storages of a design file that mean nothing to us, kept from loading to saving: other
// programs have put them there and want them back.
#pragma once

#include "dgn/source/io/OdDgElementList.h"

class OdDgUnreadParts {
 public:
  enum Use {
    kUnread,     // kept, with all that is in it
    kRead,       // written anew from what was read
    kContainer,  // a storage that is read, but may hold unread parts
    kOptional    // likewise; when it isn't written any more, they go with it
  };
  // Is asked about what lies directly in the root, or in a storage that is read.
  using UseOf = std::function<Use(const QStringList& path)>;

  // In place of what was kept before.
  void keep(const OdDgOle2Storage& root, const UseOf& useOf, const OdDgWarning& warning);
  // Into a file that is complete otherwise. A part whose name is taken is left out and told.
  void restore(OdDgOle2Storage& root, const OdDgWarning& warning) const;

 private:
  struct Part {
    size_t parent;  // 0: the root; else one more than its place, which is an earlier one
    OdString name;
    Use use;
    bool isStorage;
    OdDgOle2Storage::ClassId classId;
    std::vector<uint8_t> bytes;
  };
  OdDgOle2Storage::ClassId rootClassId_{};
  std::vector<Part> parts_;
};
