#include "core/cipher/cipher_keys.h"

#include "core/console/print.h"
#include "core/startup/ini_file.h"

#include <cstring>

namespace Kovra
{
namespace
{
struct KeySetting
{
    const char *mName;
    const char *mUsualValue;
};

constexpr KeySetting kSettings[] = {
    {"Content", "_VOLT3KRIDGEMAP_"},
    {"Handshake", "QK8RTV2MN5HX7WLC"},
};
constexpr u32 kKeyCount = sizeof(kSettings) / sizeof(kSettings[0]);

constexpr CipherKey MakeKey(const char *text)
{
    CipherKey key = {};
    for (u32 index = 0; index < 16; ++index)
    {
        key.mWords[index / 4] |= static_cast<u32>(static_cast<u8>(text[index])) << (index % 4 * 8);
    }
    return key;
}

CipherKey sKeys[kKeyCount] = {MakeKey(kSettings[0].mUsualValue), MakeKey(kSettings[1].mUsualValue)};
}

const CipherKey &GetCipherKey(CipherKeyUse use)
{
    return sKeys[static_cast<u32>(use)];
}

bool LoadCipherKeys(const char *path)
{
    IniFile file;
    const bool isOpen = file.Open(path);
    file.SelectSection("Cipher Keys");
    for (u32 index = 0; index < kKeyCount; ++index)
    {
        sKeys[index] = MakeKey(kSettings[index].mUsualValue);
        char text[64];
        if (file.ReadText(kSettings[index].mName, text, sizeof(text)) &&
            !SetCipherKey(sKeys[index], text, static_cast<u32>(std::strlen(text))))
        {
            ConsolePrint(u"ERROR: the key \"%s\" in %s doesn't have 16 characters", kSettings[index].mName, path);
        }
    }
    return isOpen;
}
}
