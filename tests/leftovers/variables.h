#pragma once

// A copy of all the program's static variables, with their names from the executable:
//
//     const Variables before;
//     ... a level is played, and begins again
//     for (const Variables::Difference &difference : before.Compare(Variables(), quiet)) ...
//
// Ignores pointer values and what they point to.

#include "core/types.h"

#include <cxxabi.h>
#include <elf.h>
#include <link.h>

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <string>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

extern "C" const char __ehdr_start __attribute__((visibility("hidden"))); // where the program lies in memory

namespace Kovra
{
class Variables
{
public:
    Variables()
    {
        for (const Variable &variable : GetAll())
        {
            mBytes.insert(mBytes.end(), variable.mAddress, variable.mAddress + variable.mSize);
        }
    }

    struct Difference
    {
        std::string mName; // "decals.cpp sPool"
        std::string mValues;
    };

    /// Returns the changes up to `later`, except for variables that also changed from `quiet` to this copy, when
    /// nothing had happened.
    std::vector<Difference> Compare(const Variables &later, const Variables &quiet) const
    {
        std::vector<Difference> differences;
        size_t begin = 0;
        for (const Variable &variable : GetAll())
        {
            const std::string values = CompareRange(later, quiet, begin, begin + variable.mSize);
            if (!values.empty())
            {
                differences.push_back({variable.mName, values});
            }
            begin += variable.mSize;
        }
        return differences;
    }

private:
    struct Variable
    {
        std::string mName;
        const u8 *mAddress;
        size_t mSize;
    };

    /// Returns the game's variables. Leaves out kSomething: constants that are computed at run time.
    static const std::vector<Variable> &GetAll()
    {
        static const std::vector<Variable> sAll = ReadSymbols();
        return sAll;
    }

    static std::vector<Variable> ReadSymbols()
    {
        std::vector<Variable> found;
        const int file = open("/proc/self/exe", O_RDONLY | O_CLOEXEC);
        struct stat information = {};
        fstat(file, &information);
        const auto size = static_cast<size_t>(information.st_size);
        char *image = static_cast<char *>(mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0));
        close(file);
        const auto &header = *reinterpret_cast<const ElfW(Ehdr) *>(image);
        const auto *sections = reinterpret_cast<const ElfW(Shdr) *>(image + header.e_shoff);
        const char *base = header.e_type == ET_DYN ? &__ehdr_start : nullptr;
        const auto *table = std::find_if(
            sections, sections + header.e_shnum, [](auto &section) { return section.sh_type == SHT_SYMTAB; });
        const auto *symbols = reinterpret_cast<const ElfW(Sym) *>(image + table->sh_offset);
        const char *names = image + sections[table->sh_link].sh_offset;
        std::string source;
        for (size_t i = 0; i < table->sh_size / sizeof(*symbols); ++i)
        {
            const ElfW(Sym) &symbol = symbols[i];
            const char *name = names + symbol.st_name;
            const bool isVariable = ELF64_ST_TYPE(symbol.st_info) == STT_OBJECT && symbol.st_size != 0 &&
                                    symbol.st_shndx < header.e_shnum &&
                                    (sections[symbol.st_shndx].sh_flags & SHF_WRITE) != 0;
            if (ELF64_ST_TYPE(symbol.st_info) == STT_FILE)
            {
                source = name + std::string(" ");
            }
            else if (isVariable && strstr(name, "5Kovra") && !strstr(name, "_ZTV") && !strstr(name, "_ZGV"))
            {
                const bool isLocal = ELF64_ST_BIND(symbol.st_info) == STB_LOCAL;
                const std::string plain = (isLocal ? source : "") + GetPlainName(name);
                if (plain.find("::k") == std::string::npos)
                {
                    found.push_back({plain, reinterpret_cast<const u8 *>(base) + symbol.st_value, symbol.st_size});
                }
            }
        }
        munmap(image, size);
        return found;
    }

    static std::string GetPlainName(const char *name)
    {
        char *plain = abi::__cxa_demangle(name, nullptr, nullptr, nullptr);
        std::string text = plain ? plain : name;
        std::free(plain);
        for (const std::string part : {"Kovra::", "(anonymous namespace)::"})
        {
            for (size_t at; (at = text.find(part)) != std::string::npos;)
            {
                text.erase(at, part.size());
            }
        }
        return text;
    }

    template <class T>
    T Read(size_t at) const
    {
        T value;
        std::memcpy(&value, &mBytes[at], sizeof(value));
        return value;
    }

    bool HasPointer(size_t at) const
    {
        const auto value = Read<size_t>(at);
        return value >= 0x5500'0000'0000 && value < 0x8000'0000'0000; // heap, stacks, the program itself
    }

    /// Looks for a DynamicArray: capacity, count, elements.
    bool HasArray(size_t at) const
    {
        const u32 room = Read<u32>(at);
        return Read<u32>(at + 4) <= room && room < 0x100'0000 &&
               (room ? HasPointer(at + 8) : Read<size_t>(at + 8) == 0);
    }

    /// Looks for a HashTable: buckets, number of buckets, number of entries.
    bool HasEmptyTable(size_t at) const
    {
        const u32 buckets = Read<u32>(at + 8);
        return (HasPointer(at) || Read<size_t>(at) == 0) && std::has_single_bit(buckets) && Read<u32>(at + 12) == 0;
    }

    std::string CompareRange(const Variables &later, const Variables &quiet, size_t begin, size_t end) const
    {
        std::string values;
        const auto note = [&](size_t at, const std::string &before, const std::string &after)
        {
            if (values.size() < 100)
            {
                values += " +" + std::to_string(at - begin) + ": " + before + " -> " + after;
            }
        };
        for (size_t at = begin; at < end;)
        {
            const bool isAligned = (at - begin) % 8 == 0;
            if (isAligned && at + 16 <= end && HasArray(at) && later.HasArray(at))
            {
                if (Read<u32>(at + 4) == 0 && later.Read<u32>(at + 4) == 0)
                {
                    at += 16; // room that an empty array keeps
                    continue;
                }
                at += 4;
            }
            if (isAligned && at + 16 <= end && HasEmptyTable(at) && later.HasEmptyTable(at))
            {
                at += 16;
                continue;
            }
            if (isAligned && at + 8 <= end && (HasPointer(at) || later.HasPointer(at)))
            {
                if (HasPointer(at) != later.HasPointer(at) && HasPointer(at) == quiet.HasPointer(at))
                {
                    note(at, HasPointer(at) ? "pointer" : "none", HasPointer(at) ? "none" : "pointer");
                }
                at += 8;
                continue;
            }
            const size_t size = std::min<size_t>(4, end - at);
            const u8 *before = &mBytes[at];
            const u8 *after = &later.mBytes[at];
            if (std::memcmp(before, after, size) != 0 && std::memcmp(before, &quiet.mBytes[at], size) == 0)
            {
                size == 4 ? note(at, Describe(Read<u32>(at)), Describe(later.Read<u32>(at)))
                          : note(at, std::to_string(*before), std::to_string(*after));
            }
            at += size;
        }
        return values;
    }

    /// Prints it as an integer, and also as a float if it looks like one.
    static std::string Describe(u32 value)
    {
        const f32 number = std::bit_cast<f32>(value);
        char text[64];
        std::snprintf(text,
                      sizeof text,
                      std::abs(number) > 1e-6f && std::abs(number) < 1e9f ? "%d (%g)" : "%d",
                      i32(value),
                      f64(number));
        return text;
    }

    std::vector<u8> mBytes;
};
}
