/*
 * Keeps records in a load set store under the hash of their name, and asks the store before it
 * builds one, so that a repeated name only marks the first record.
 */
#include "resources/stores/named_records.h"

#include "core/text/name_hash.h"
#include "resources/stores/load_set_store.h"

#include <new>

namespace Kovra
{
static LoadSetStore<NamedRecord> sRecords(256);

const NamedRecord *RegisterNamedRecord(const char *name, const char *text, u32 a, u32 b, u32 c)
{
    const NameHash key = HashName(name);
    if (const NamedRecord *first = sRecords.ShareStoreEntry(key))
    {
        return first;
    }
    auto *record = new (std::nothrow) NamedRecord{.mValues = {a, b, c}};
    if (!record || !record->mText.AssignText(text))
    {
        delete record;
        return nullptr;
    }
    // If another thread has added the name meanwhile, the store deletes this record and returns
    // the earlier one.
    return sRecords.InsertStoreEntry(key, record);
}

const NamedRecord *FindNamedRecord(NameHash name)
{
    return sRecords.FindStoreEntry(name);
}

void ClearNamedRecords()
{
    sRecords.ClearStore();
}
}
