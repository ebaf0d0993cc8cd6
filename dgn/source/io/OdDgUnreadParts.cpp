/*
 * keep walks the storage tree with a list of waiting folders and flattens what has to survive into
 * parts_, where each part names its parent by number. A storage is listed before anything inside
 * it, so restore can go through the list once, front to back, and find each parent already dealt
 * with.
 */
#include "dgn/source/io/OdDgUnreadParts.h"

// Storages may be nested to any depth, so nothing here calls itself.

void OdDgUnreadParts::keep(const OdDgOle2Storage& root, const UseOf& useOf,
                           const OdDgWarning& warning) {
  parts_.clear();
  rootClassId_ = root.getClassId();
  struct Folder {
    OdDgOle2Storage storage;
    size_t number;
    bool isRead;
    QStringList path;  // of one that is read
  };
  for (std::vector<Folder> waiting{{root, 0, true, {}}}; !waiting.empty();) {
    const Folder folder = std::move(waiting.back());
    waiting.pop_back();
    for (const OdDgOle2Storage::Child& child : folder.storage.children()) {
      const QStringList path = folder.isRead ? folder.path + QStringList(child.name) : folder.path;
      // Below an unread storage useOf isn't asked any more: all that lies there is unread too.
      const Use use = folder.isRead ? useOf(path) : kUnread;
      if (use == kRead || (use != kUnread && !child.isStorage)) continue;
      if (const OdDgOle2StoragePtr storage = folder.storage.openStorage(child)) {
        // Storages that are read are listed too, since unread parts inside them need a parent.
        parts_.push_back({folder.number, child.name, use, true, storage->getClassId(), {}});
        // The size after the push is the place plus one: the part at place 0 gets number 1, and 0
        // stays free for the root.
        waiting.push_back({*storage, parts_.size(), use != kUnread, path});
      } else if (const OdDgOle2StreamPtr stream = folder.storage.openStream(child)) {
        parts_.push_back({folder.number, child.name, use, false, {}, stream->bytes()});
      } else if (warning) {
        warning("Stream " + child.name + " can't be read");
      }
    }
  }
}

void OdDgUnreadParts::restore(OdDgOle2Storage& root, const OdDgWarning& warning) const {
  root.setClassId(rootClassId_);
  std::vector<OdDgOle2StoragePtr> storages(parts_.size());
  for (size_t i = 0; i < parts_.size(); ++i) {
    const Part& part = parts_[i];
    OdDgOle2Storage* parent = part.parent ? storages[part.parent - 1].get() : &root;
    // The parent was left out, so what it held goes too, without a warning for each part.
    if (!parent) continue;
    OdDgOle2StreamPtr stream;
    if (!part.isStorage) {
      stream = parent->createStream(part.name);
    } else {
      // An unread storage is only created, a container is opened or else created, and an optional
      // one is only opened. So an optional storage that the save didn't write leaves its place
      // null, and its children are skipped.
      if (part.use != kUnread) storages[i] = parent->openStorage(part.name);
      if (!storages[i] && part.use != kOptional) storages[i] = parent->createStorage(part.name);
    }
    if (stream)
      stream->write(part.bytes.data(), part.bytes.size());
    else if (storages[i])
      storages[i]->setClassId(part.classId);
    else if (part.use == kUnread && warning)
      warning("Part " + part.name + " of the file isn't saved: its name can't be used");
  }
}
