#pragma once

#include "core/types.h"

#include <SDL2/SDL.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace Kovra
{
/// A virtual display whose content can be read. SDL's video runs on it during this object's lifetime.
class VirtualDisplay
{
public:
    VirtualDisplay()
    {
        int numberPipe[2];
        if (!mkdtemp(mFolder) || pipe(numberPipe) != 0)
        {
            return;
        }
        mServer = fork();
        if (mServer == 0)
        {
            const std::string number = std::to_string(numberPipe[1]);
            std::freopen("/dev/null", "w", stderr);
            execlp("Xvfb",
                   "Xvfb",
                   "-displayfd",
                   number.c_str(),
                   "-fbdir",
                   mFolder,
                   "-screen",
                   "0",
                   "640x480x24",
                   static_cast<char *>(nullptr));
            _exit(127);
        }
        close(numberPipe[1]);
        char number[16] = ":";
        const ssize_t length = read(numberPipe[0], number + 1, sizeof(number) - 2);
        close(numberPipe[0]);
        if (length > 0)
        {
            number[1 + strcspn(number + 1, "\n")] = '\0';
            setenv("DISPLAY", number, 1);
            SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11");
            mWorks = SDL_InitSubSystem(SDL_INIT_VIDEO) == 0;
        }
    }

    ~VirtualDisplay()
    {
        if (SDL_WasInit(SDL_INIT_VIDEO))
        {
            SDL_QuitSubSystem(SDL_INIT_VIDEO);
        }
        SDL_ResetHint(SDL_HINT_VIDEODRIVER);
        unsetenv("DISPLAY");
        if (mServer > 0)
        {
            kill(mServer, SIGTERM);
            waitpid(mServer, nullptr, 0);
        }
        std::remove(GetFile().c_str());
        rmdir(mFolder);
    }

    bool Works() const { return mWorks; }

    /// 0xRRGGBB.
    u32 GetPixel(u32 x, u32 y) const
    {
        std::vector<u8> bytes;
        if (std::FILE *file = std::fopen(GetFile().c_str(), "rb"))
        {
            bytes.resize(4 << 20);
            bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file));
            std::fclose(file);
        }
        // The file starts with numbers, highest byte first: 0 is its own length, 12 that of a row, 19 counts colours of
        // 12 bytes that stand before the rows.
        const auto number = [&bytes](u32 index)
        {
            const u8 *at = &bytes[index * 4];
            return static_cast<u32>(at[0]) << 24 | static_cast<u32>(at[1]) << 16 | static_cast<u32>(at[2]) << 8 | at[3];
        };
        if (bytes.size() < 100)
        {
            return ~0u;
        }
        const size_t at = number(0) + number(19) * 12 + y * number(12) + x * 4;
        return at + 4 > bytes.size()
                   ? ~0u
                   : static_cast<u32>(bytes[at + 2]) << 16 | static_cast<u32>(bytes[at + 1]) << 8 | bytes[at];
    }

    /// The server shows pictures with a short delay.
    bool WaitForPixel(u32 x, u32 y, u32 colour) const
    {
        for (u32 attempt = 0; attempt < 200 && GetPixel(x, y) != colour; ++attempt)
        {
            SDL_PumpEvents();
            SDL_Delay(10);
        }
        return GetPixel(x, y) == colour;
    }

private:
    std::string GetFile() const { return std::string(mFolder) + "/Xvfb_screen0"; }

    char mFolder[32] = "/tmp/display_XXXXXX";
    pid_t mServer = -1;
    bool mWorks = false;
};
}
