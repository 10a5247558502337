/*
 * Finds function names in the ELF symbol table of the program's own file. LoadProgramSymbols maps
 * the file and keeps pointers into it, so the mapping must stay until the process ends.
 * FindProgramSymbol then walks the table without allocating anything.
 */
#include "platform/system/program_symbols.h"

#include "core/types.h"

#include <fcntl.h>
#include <link.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

/// The address where the program was loaded, defined by the linker.
extern "C" const char __ehdr_start __attribute__((visibility("hidden")));

namespace Kovra
{
static Span<const ElfW(Sym)> sSymbols;
static const char *sNames;
static const char *sLoadedAt; // what the symbols' addresses count from

static const char *MapProgramFile()
{
    const int file = open("/proc/self/exe", O_RDONLY | O_CLOEXEC);
    struct stat information = {};
    fstat(file, &information);
    // The mapping remains valid after the file is closed. If the file couldn't be opened, mmap
    // fails as well, and the result is null.
    void *image = mmap(nullptr, static_cast<size_t>(information.st_size), PROT_READ, MAP_PRIVATE, file, 0);
    close(file);
    return image == MAP_FAILED ? nullptr : static_cast<const char *>(image);
}

void LoadProgramSymbols()
{
    static const char *const sImage = MapProgramFile();
    if (!sImage)
    {
        return;
    }
    const auto &header = *reinterpret_cast<const ElfW(Ehdr) *>(sImage);
    const auto *sections = reinterpret_cast<const ElfW(Shdr) *>(sImage + header.e_shoff);
    for (u32 index = 0; index < header.e_shnum; ++index)
    {
        const ElfW(Shdr) &section = sections[index];
        // The full table, which also has static functions. Its sh_link is the index of the section
        // with the names.
        if (section.sh_type == SHT_SYMTAB)
        {
            sSymbols = {reinterpret_cast<const ElfW(Sym) *>(sImage + section.sh_offset),
                        static_cast<u32>(section.sh_size / sizeof(ElfW(Sym)))};
            sNames = sImage + sections[section.sh_link].sh_offset;
        }
    }
    // Symbols of a position-independent program count from where it was loaded; those of other
    // programs are absolute addresses.
    sLoadedAt = header.e_type == ET_DYN ? &__ehdr_start : nullptr;
}

const char *FindProgramSymbol(const void *address)
{
    const size_t offset = reinterpret_cast<size_t>(address) - reinterpret_cast<size_t>(sLoadedAt);
    for (const ElfW(Sym) & symbol : sSymbols)
    {
        // One unsigned comparison checks both ends. For a function at 0x1000 with size 0x20,
        // offset 0x101f gives 0x1f and matches; 0xfff wraps to a huge number and doesn't.
        if (ELF64_ST_TYPE(symbol.st_info) == STT_FUNC && offset - symbol.st_value < symbol.st_size)
        {
            return sNames + symbol.st_name;
        }
    }
    return nullptr;
}
}
