#include "flow/content_box.h"

#include "core/startup/shutdown_callbacks.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "flow/async_loader.h"
#include "gui/core/message_box.h"
#include "play/program_state.h"
#include "resources/blueprints/damage_types.h"
#include "resources/blueprints/pack_records.h"
#include "resources/chunks/chunk_file.h"
#include "resources/files/content_packs.h"
#include "resources/files/new_packs.h"
#include "resources/files/scan_files.h"
#include "resources/levels/level_catalogue.h"
#include "resources/loading/load_sets.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
static bool IsInMenus()
{
    return GetApplicationState() == ApplicationState::FrontEnd &&
           GetRequestedApplicationState() == ApplicationState::FrontEnd;
}

/// Loads what start-up loads of packs. It stays loaded as long as the common files.
static void LoadPacks()
{
    SetHasNewPack(false);
    LoadContext context;
    OpenLoadSet("Common", 1, context);
    const LoadContextScope scope(context);
    LoadEnvironmentHeaders();
    ScanFiles("DLCData\\", ".mdat", LoadChunkFile, true, false);
    ScanFiles("DLCData\\", ".strm", LoadChunkFile, true, false);
    LoadDlcTextTables();
    RefreshDlcRecordValues();
    FreeDamageTypeIndex();
    BuildDamageTypeIndex();
    BuildLevelLists();
}

namespace
{
constexpr const char *kText = "Content.faaclfzb";
static_assert(HashName(kText) == 0xC545DB94); // the key that text files have for it

class ContentBox final : public MessageBox
{
public:
    ContentBox() : MessageBox(Activity, kUsualPriority, HashName(kText)) {}

    bool IsWanted() override { return HasNewPack() && IsInMenus() && IsLoaderIdle(); }

    Result Poll() override
    {
        constexpr u32 kReadingTime = 2000; // milliseconds
        if (HasNewPack() && !IsInMenus())
        {
            return Result::Remove; // it comes again with the menus
        }
        const u32 time = gFrameTimer.mMilliseconds - mShownTime;
        if (HasNewPack() && time > 0 && IsLoaderIdle()) // the player sees the notice while the menus stand still
        {
            LoadPacks();
        }
        return !HasNewPack() && time > kReadingTime ? Result::Remove : Result::Keep;
    }
};

ContentBox *sContentBox;
}

static void DeleteContentBox()
{
    delete sContentBox;
    sContentBox = nullptr;
}

void LookForNewContent()
{
    constexpr u32 kInterval = 2000; // milliseconds
    static u32 sLastLook;
    if (IsInMenus() && IsLoaderIdle() && gFrameTimer.mMilliseconds - sLastLook >= kInterval)
    {
        sLastLook = gFrameTimer.mMilliseconds;
        LookForInstalledPacks();
    }
}

void StartContentBox()
{
    RegisterDlcInstalledCallback();
    static ShutdownCallback sCallback = {"notice of new content", DeleteContentBox};
    RegisterShutdownCallback(sCallback);
    DeleteContentBox();
    sContentBox = new ContentBox;
}
}
