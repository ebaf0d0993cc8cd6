// Elements to records and back.
#pragma once

#include "dgn/source/v7reader/records/CIsffRecordsList.h"

// An empty record that is in no file yet; see CIsffRecordsList::Create.
std::unique_ptr<CRecHeader> makeIsffRecord(int type, int level);
const char* isffNameOf(int type);  // what its elements are called, for odCounted

// Appends the elements that follow in the stream to the list: up to a position, so many of them
// (those inside components count), or as long as their header words belong; else up to the end of
// the design. Deleted elements are left out. A damaged one is, too, with a line in the log and a
// count in the stream; its neighbours stay.
void readIsffRecords(CIsffInStream& s, CIsffRecordsList& list, CIsffInStream::Components which = {},
                     bool (*belongs)(uint16_t header) = nullptr);
// Deleted records are left out.
void writeIsffRecords(CIsffOutStream& s, CIsffRecordsList& list);
