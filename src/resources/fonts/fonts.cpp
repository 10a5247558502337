/*
 * Holds the loaded fonts in a fixed table of atomic slots, which threads can read without a lock.
 * AddFont claims a free slot, and ReleaseFonts empties them all.
 */
#include "resources/fonts/fonts.h"

#include "resources/chunks/chunk_file.h"

#include <atomic>

namespace Kovra
{
// Older values stay linked until the font is deleted, so spans from GetKerning outlive a later
// SetKerning.
struct Font::KerningValues
{
    KerningValues *mOlder;
    DynamicArray<u16> mValues;
};

static std::atomic<Font *> sFonts[kMostFonts];

Font::~Font()
{
    while (KerningValues *newest = mKerning)
    {
        mKerning = newest->mOlder;
        delete newest;
    }
}

Span<const u16> Font::GetKerning() const
{
    const KerningValues *kerning = __atomic_load_n(&mKerning, __ATOMIC_ACQUIRE);
    return kerning ? Span<const u16>(kerning->mValues.GetData(), kerning->mValues.GetCount()) : Span<const u16>();
}

void Font::SetKerning(DynamicArray<u16> values)
{
    __atomic_store_n(&mKerning, new KerningValues{mKerning, std::move(values)}, __ATOMIC_RELEASE);
}

const Font *GetFont(u32 slot)
{
    return slot < kMostFonts ? sFonts[slot].load(std::memory_order_acquire) : nullptr;
}

i32 AddFont(Font *font)
{
    for (std::atomic<Font *> &slot : sFonts)
    {
        // Set again for each slot, since a failed exchange overwrites it with the font found
        // there.
        Font *none = nullptr;
        if (slot.compare_exchange_strong(none, font))
        {
            return static_cast<i32>(&slot - sFonts);
        }
    }
    delete font;
    return -1;
}

void SetFontKerning(i32 slot, DynamicArray<u16> values)
{
    // The cast turns -1 into 4294967295, so one comparison rejects negative slots too.
    if (Font *font = static_cast<u32>(slot) < kMostFonts ? sFonts[slot].load() : nullptr)
    {
        font->SetKerning(std::move(values));
    }
}

void StartFonts()
{
    ReleaseFonts();
    SetChunkReader(ChunkCode("FONT"), ReadFontChunk);
    SetChunkReader(ChunkCode("FNTK"), ReadFontExtraChunk);
}

void ReleaseFonts()
{
    for (std::atomic<Font *> &slot : sFonts)
    {
        delete slot.exchange(nullptr);
    }
}
}
