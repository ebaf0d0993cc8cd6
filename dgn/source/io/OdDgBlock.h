// A V8 file in memory: blocks stand for its storages, chunks for its streams.
//
//   if (const OdDgFilePtr file = openDgnFile(path)) use(file->getBlock("Dgn^Nm"));
//
// Whoever reads a part takes it out. What is left in the end belongs to other programs, and is
// saved with the design.
#pragma once

#include <functional>

#include "dgn/source/io/OdDgChunk.h"

// Told, in a line of text, what was damaged and had to be mended or left out.
using OdDgWarning = std::function<void(const OdString&)>;

class OdDgBlock;
using OdDgBlockPtr = OdSmartPtr<OdDgBlock>;

class OdDgBlock : public OdRxObject {
  ODRX_DECLARE(OdDgBlock, OdRxObject)
  explicit OdDgBlock(const OdString& name = {}) : name_(name) {}
  ~OdDgBlock() override;
  static OdDgBlockPtr createByName(const OdString& name);  // of the class that stands for it

  const OdString& getName() const { return name_; }
  void setName(const OdString& name) { name_ = name; }
  OdDgOle2Storage::ClassId classId{};

  // Letter case doesn't count. Of several with one name the first is found; null for none.
  // eInvalidIndex for a place that isn't there.
  size_t numBlocks() const { return blocks_.size(); }
  OdDgBlockPtr getBlockAt(size_t index) const;
  OdDgBlockPtr getBlock(const OdString& name) const;
  size_t numChunks() const { return chunks_.size(); }
  OdDgChunkPtr getChunkAt(size_t index) const;
  OdDgChunkPtr getChunk(const OdString& name) const;
  void addBlock(OdDgBlock* block);  // both raise eNullObjectPointer
  void addChunk(OdDgChunk* chunk);
  std::vector<OdDgBlockPtr> takeBlocks() { return std::exchange(blocks_, {}); }
  OdDgChunkPtr takeChunk(const OdString& name);
  template <class T>
  std::vector<OdSmartPtr<T>> takeChunksOf();  // all of a class

  void load(const OdDgOle2Storage& from, const OdDgWarning& warning = {});
  virtual void readChunk(const OdDgOle2Stream& from);  // one of those
  // A part whose name is taken is left out and told.
  void save(OdDgOle2Storage& into, const OdDgWarning& warning = {}) const;
  // What another block holds besides. Models of one name are never made into one.
  void addRestOf(const OdDgBlock& other);

  uint64_t numElementRecords() const;  // that the lists in it announce, at all depths

 private:
  OdString name_;
  std::vector<OdDgBlockPtr> blocks_;
  std::vector<OdDgChunkPtr> chunks_;
};

class OdDgModelBlock : public OdDgBlock {
  ODRX_DECLARE(OdDgModelBlock, OdDgBlock)
  using OdDgBlock::OdDgBlock;
};

// The root. Its name is the path of the file.
class OdDgFile : public OdDgBlock {
  ODRX_DECLARE(OdDgFile, OdDgBlock)
  using OdDgBlock::OdDgBlock;
  // Both raise OdError_FileException. A file that stood at the path is replaced only by a complete
  // one.
  void saveToFile(const OdString& path = {}, const OdDgWarning& warning = {}) const;
  void saveToStream(OdStreamBuf& to, const OdDgWarning& warning = {}) const;
};
using OdDgFilePtr = OdSmartPtr<OdDgFile>;

// Null when the file is no compound file; raises what openCompoundFile raises.
OdDgFilePtr openDgnFile(const OdString& path, const OdDgWarning& warning = {});

template <class T>
std::vector<OdSmartPtr<T>> OdDgBlock::takeChunksOf() {
  std::vector<OdSmartPtr<T>> taken;
  std::vector<OdDgChunkPtr> others;
  for (const OdDgChunkPtr& chunk : chunks_)
    if (chunk->isKindOf(T::rxClass()))
      taken.push_back(chunk);
    else
      others.push_back(chunk);
  chunks_ = std::move(others);
  return taken;
}
