/*
 * Keeps the tree of storages and streams of a compound file as blocks and chunks. Opening a file
 * loads the whole tree, readers then look parts up by name or take them out, and saving writes
 * what the tree holds at that time into a new compound file. Loading, saving, counting and
 * destroying walk the tree with a list of waiting blocks. The class of a block or chunk follows
 * from its name, and a block may choose the class of its chunks itself by overriding readChunk.
 */
#include "dgn/source/io/OdDgBlock.h"

#include <algorithm>

#include "dgn/source/io/OdDgElementList.h"

ODRX_DEFINE(OdDgBlock)
ODRX_DEFINE(OdDgModelBlock)
ODRX_DEFINE(OdDgFile)

// Storages may be nested to any depth, so nothing here calls itself for the parts of foreign ones.

OdDgBlock::~OdDgBlock() {
  for (std::vector<OdDgBlockPtr> waiting = std::move(blocks_); !waiting.empty();) {
    const OdDgBlockPtr last = std::move(waiting.back());
    waiting.pop_back();
    // Somebody else still holds this block, so it must keep its parts.
    if (last->numRefs() > 1) continue;
    // The parts move to the list before the block is released, so its own destructor finds nothing
    // to do. Otherwise each level would add a nested destructor call, and a deep tree could
    // exhaust the stack.
    std::move(last->blocks_.begin(), last->blocks_.end(), std::back_inserter(waiting));
    last->blocks_.clear();
  }
}

OdDgBlockPtr OdDgBlock::createByName(const OdString& name) {
  if (name.startsWith('#')) return odNew<OdDgModelBlock>(name);
  for (const char* list : {"Dgn^Nm", "Dgn^G", "Dgn^C"}) {
    if (odEqualNoCase(name, list)) return odNew<OdDgElementBlock>(name);
    // The list name with an A behind it stands for the XAttributes of that list: "Dgn^Nm" gives an
    // element block, "Dgn^NmA" an XAttribute block.
    if (odEqualNoCase(name, OdString(list) + 'A')) return odNew<OdDgXAttributeBlock>(name);
  }
  return odNew<OdDgBlock>(name);
}

// --- its parts

namespace {

template <class Part>
const Part& partAt(const std::vector<Part>& parts, size_t index) {
  if (index >= parts.size()) throw OdError(eInvalidIndex);
  return parts[index];
}

template <class Parts>
auto findPart(Parts& parts, const OdString& name) {
  return std::find_if(parts.begin(), parts.end(),
                      [&name](const auto& part) { return odEqualNoCase(part->getName(), name); });
}

template <class Part>
Part getPart(const std::vector<Part>& parts, const OdString& name) {
  const auto it = findPart(parts, name);
  return it == parts.end() ? nullptr : *it;
}

template <class Part>
void addPart(std::vector<OdSmartPtr<Part>>& parts, Part* part) {
  if (!part) throw OdError(eNullObjectPointer);
  parts.push_back(part);
}

}  // namespace

OdDgBlockPtr OdDgBlock::getBlockAt(size_t index) const { return partAt(blocks_, index); }
OdDgChunkPtr OdDgBlock::getChunkAt(size_t index) const { return partAt(chunks_, index); }
OdDgBlockPtr OdDgBlock::getBlock(const OdString& name) const { return getPart(blocks_, name); }
OdDgChunkPtr OdDgBlock::getChunk(const OdString& name) const { return getPart(chunks_, name); }
OdDgChunkPtr OdDgBlock::takeChunk(const OdString& name) {
  const auto it = findPart(chunks_, name);
  if (it == chunks_.end()) return nullptr;
  // This reference keeps the chunk alive when the vector drops its own.
  const OdDgChunkPtr chunk = *it;
  chunks_.erase(it);
  return chunk;
}
void OdDgBlock::addBlock(OdDgBlock* block) { addPart(blocks_, block); }
void OdDgBlock::addChunk(OdDgChunk* chunk) { addPart(chunks_, chunk); }

// The parts are shared with the other block, not copied, so a change to a chunk shows in both
// trees. Chunks are appended without a look at their names: of two with one name getChunk finds
// the one that was here before.
void OdDgBlock::addRestOf(const OdDgBlock& other) {
  classId = other.classId;
  for (const OdDgChunkPtr& chunk : other.chunks_) addChunk(chunk);
  // Compared with the blocks from before the loop, two blocks of one name in the other tree stay
  // two, instead of the second being merged into the first.
  const std::vector<OdDgBlockPtr> ownBlocks = blocks_;
  for (const OdDgBlockPtr& block : other.blocks_) {
    const OdDgBlockPtr own = getPart(ownBlocks, block->getName());
    if (own && !own->isKindOf(OdDgModelBlock::rxClass()))
      own->addRestOf(*block);
    else
      addBlock(block);
  }
}

// Works from the counts at the beginning of the streams, so nothing is unpacked. Lists that were
// already taken out don't count.
uint64_t OdDgBlock::numElementRecords() const {
  uint64_t count = 0;
  for (std::vector<const OdDgBlock*> waiting{this}; !waiting.empty();) {
    const OdDgBlock* block = waiting.back();
    waiting.pop_back();
    for (const OdDgChunkPtr& chunk : block->chunks_)
      if (const auto list = OdDgElementChunk::cast(chunk)) count += list->numElementRecords();
    waiting.insert(waiting.end(), block->blocks_.begin(), block->blocks_.end());
  }
  return count;
}

// --- files

void OdDgBlock::load(const OdDgOle2Storage& from, const OdDgWarning& warning) {
  // The name goes to the log only; the user gets a general line.
  const auto lose = [&warning](const OdString& name) {
    qWarning("OdDgBlock: %s can't be read", qUtf8Printable(name));
    if (warning) warning("A part of the design can't be read");
  };
  for (const OdString& name : from.lostEntries()) lose(name);
  std::vector<std::pair<OdDgBlock*, OdDgOle2Storage>> waiting{{this, from}};
  while (!waiting.empty()) {
    // The entry is moved out before the list changes, because adding the inner storages may
    // reallocate it.
    const auto [block, storage] = std::move(waiting.back());
    waiting.pop_back();
    block->classId = storage.getClassId();
    for (const OdDgOle2Storage::Child& child : storage.children()) {
      if (const OdDgOle2StoragePtr inner = storage.openStorage(child)) {
        block->addBlock(createByName(child.name));
        // The plain pointer stays valid: the parent holds a reference, and growth of its vector
        // moves only the smart pointers.
        waiting.emplace_back(block->blocks_.back(), *inner);
      } else if (const OdDgOle2StreamPtr stream = storage.openStream(child)) {
        // Virtual, so a block of XAttributes can make other chunks of the same stream names.
        block->readChunk(*stream);
      } else {
        lose(child.name);
      }
    }
  }
}

void OdDgBlock::readChunk(const OdDgOle2Stream& from) {
  const OdDgChunkPtr chunk = OdDgChunk::createByName(from.getName());
  chunk->readChunk(from);
  addChunk(chunk);
}

void OdDgBlock::save(OdDgOle2Storage& into, const OdDgWarning& warning) const {
  const auto tell = [&warning](const OdString& name) {
    if (warning) warning("Part " + name + " of the file isn't saved: its name can't be used");
  };
  std::vector<std::pair<const OdDgBlock*, OdDgOle2Storage>> waiting{{this, into}};
  while (!waiting.empty()) {
    auto [block, storage] = std::move(waiting.back());
    waiting.pop_back();
    storage.setClassId(block->classId);
    // A storage that can't be created isn't put on the list, so all that lies in it is left out
    // with it, under a single warning.
    for (const OdDgBlockPtr& inner : block->blocks_)
      if (const OdDgOle2StoragePtr created = storage.createStorage(inner->getName()))
        waiting.emplace_back(inner, *created);
      else
        tell(inner->getName());
    for (const OdDgChunkPtr& chunk : block->chunks_)
      if (const OdDgOle2StreamPtr stream = storage.createStream(chunk->getName()))
        chunk->writeChunk(*stream);
      else
        tell(chunk->getName());
  }
}

void OdDgFile::saveToFile(const OdString& path, const OdDgWarning& warning) const {
  // The tree first goes into a compound file of its own, and that is then written out. An empty
  // path means the name of the block, which is the path it was opened from.
  const OdDgOle2StoragePtr root = createCompoundFile();
  save(*root, warning);
  root->save(path.isEmpty() ? getName() : path);
}

void OdDgFile::saveToStream(OdStreamBuf& to, const OdDgWarning& warning) const {
  const OdDgOle2StoragePtr root = createCompoundFile();
  save(*root, warning);
  root->save(to);
}

OdDgFilePtr openDgnFile(const OdString& path, const OdDgWarning& warning) {
  const OdDgOle2StoragePtr root = openCompoundFile(path);
  // Not a compound file. Errors raised while opening pass through to the caller.
  if (!root) return nullptr;
  const OdDgFilePtr file = odNew<OdDgFile>(path);
  file->load(*root, warning);
  return file;
}

// Base classes are registered before those derived from them.
void registerDgBlocks() {
  OdRxClass::registerClass<OdDgChunk>("OdDgChunk");
  OdRxClass::registerClass<OdDgZipChunk>("OdDgZipChunk");
  OdRxClass::registerClass<OdDgElementChunk>("OdDgElementChunk");
  OdRxClass::registerClass<OdDgXAttributeChunk>("OdDgXAttributeChunk");
  OdRxClass::registerClass<OdDgBlock>("OdDgBlock");
  OdRxClass::registerClass<OdDgModelBlock>("OdDgModelBlock");
  OdRxClass::registerClass<OdDgElementBlock>("OdDgElementBlock");
  OdRxClass::registerClass<OdDgXAttributeBlock>("OdDgXAttributeBlock");
  OdRxClass::registerClass<OdDgFile>("OdDgFile");
}
