#include "render/core/screenshot.h"

#include "core/console/panel.h"
#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/containers/dynamic_array.h"
#include "core/streams/memory_stream.h"
#include "core/time/calendar.h"
#include "platform/files/files.h"
#include "platform/graphics/graphics.h"
#include "render/core/render_lock.h"
#include "resources/textures/png_file.h"

#include <utility>

namespace Kovra
{
static bool sIsDue = false; // as soon as the next picture has been shown

/// Finds a path that no file has yet, even if several screenshots are taken within a second.
static void FindScreenshotPath(char *path, u32 size)
{
    const DateTime now = GetLocalDateTime(false);
    u32 number = 0;
    do
    {
        FormatString(path,
                     size,
                     "sshots/%04d-%02d-%02d__%02d-%02d-%02d_%02d.png",
                     now.mYear,
                     now.mMonth + 1,
                     now.mDay + 1,
                     now.mHour,
                     now.mMinute,
                     now.mSecond,
                     ++number);
    } while (PathExists(path));
}

static bool WriteShownPicture(Stream &file)
{
    const RenderLockScope lock;
    const Texture *picture = SwapChain::GetBackBuffer();
    if (!picture)
    {
        return false;
    }
    const TextureDesc &desc = picture->GetDesc();
    const u32 size = desc.mWidth * desc.mHeight * 4;
    DynamicArray<u8> pixels;
    return pixels.ReserveArray(size) && SwapChain::Capture(pixels.GetData(), size) &&
           WritePngFile(file, pixels.GetData(), desc.mWidth, desc.mHeight);
}

static bool SaveScreenshot()
{
    char path[64];
    FindScreenshotPath(path, sizeof(path));
    MemoryStream file;
    if (!WriteShownPicture(file) || !WriteWholeFile(path, file.GetData().mData, file.GetData().mCount))
    {
        ConsolePrint(u"The screenshot can't be written");
        return false;
    }
    return ConsolePrint(u"Writing a screenshot into '\\sshots\\' folder");
}

bool IsScreenshotDue()
{
    return sIsDue;
}

void SaveDueScreenshot()
{
    if (std::exchange(sIsDue, false))
    {
        (void)SaveScreenshot();
    }
}

static bool GrabScreenshotCommand()
{
    if (GetConsolePanel().mHeight > 0)
    {
        // The last picture may show the console. The next one is drawn without it. An extra one would lack fire and
        // smoke, which can be drawn only once a frame.
        sIsDue = true;
        return true;
    }
    return SaveScreenshot();
}

void RegisterScreenshotCommand()
{
    const ConsolePermissionScope scope(kConsoleEveryone);
    RegisterCommand(
        u"Render.GrabScreenshot", GrabScreenshotCommand, "Grabs a screenshot and saves it into '\\sshots\\' folder");
}
}
