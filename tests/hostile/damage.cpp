#include "tests/hostile/trial.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace Kovra
{
/// Numbers at limits, and floats that are NaN, infinite or beyond all places.
static constexpr u32 kWords[] = {0,          1,          2,          3,          0x7F,       0x80,       0xFF,
                                 0x100,      0x7FFF,     0x8000,     0xFFFF,     0x10000,    999,        1000,
                                 0x00FFFFFF, 0x3FFFFFFF, 0x40000000, 0x7FFFFFFE, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFE,
                                 0xFFFFFFFF, 0x7FC00000, 0x7F800000, 0xFF800000, 0x7F7FFFFF, 0x3F800000, 0x00000001};

static void ChangeWord(u8 *place, size_t size, u32 left, RandomState &random)
{
    u32 word = 0;
    std::memcpy(&word, place, size);
    switch (Choose(random, 5))
    {
    case 0:
        word = kWords[Choose(random, std::size(kWords))];
        break;
    case 1:
        word += static_cast<u32>(RandomIntInRange(random, -8, 8));
        break;
    case 2:
        word = left - Choose(random, 16); // the rest of the data, or a little less
        break;
    case 3:
        word *= 2 + Choose(random, 300);
        break;
    default:
        word = StepRandom(random);
        break;
    }
    std::memcpy(place, &word, size);
}

/// One change of a piece that isn't empty.
static void DamageOnce(Bytes &bytes, RandomState &random, u32 first)
{
    const u32 left = static_cast<u32>(bytes.size()) - first;
    u32 place = first + Choose(random, left);
    const u32 length = 1 + Choose(random, std::min(left, 64u));
    const auto at = [&](u32 offset) { return bytes.begin() + std::min<u32>(offset, static_cast<u32>(bytes.size())); };
    switch (Choose(random, 16))
    {
    case 0:
        bytes[place] = static_cast<u8>(StepRandom(random) >> 8);
        break;
    case 1:
        bytes[place] ^= static_cast<u8>(1u << Choose(random, 8));
        break;
    case 2:
        bytes.resize(place);
        break;
    case 3:
        bytes.erase(at(place), at(place + length));
        break;
    case 4:
    {
        const Bytes part(at(place), at(place + length));
        bytes.insert(at(place), part.begin(), part.end());
        break;
    }
    case 5: // as if another part belonged here
    {
        const Bytes part(at(place), at(place + length));
        const u32 other = first + Choose(random, left);
        std::copy_n(part.begin(), std::min<size_t>(part.size(), bytes.size() - other), at(other));
        break;
    }
    default:
    {
        const size_t size = Choose(random, 4) == 0 ? 2 : 4;
        place = Choose(random, 4) == 0 ? place : place & ~3u;
        if (place >= first && place + size <= bytes.size())
        {
            ChangeWord(&bytes[place], size, left, random);
        }
    }
    }
}

void Damage(Bytes &bytes, RandomState &random, u32 first)
{
    for (u32 changes = 1 + Choose(random, 4); changes > 0 && bytes.size() > first; --changes)
    {
        DamageOnce(bytes, random, first);
    }
}
}
