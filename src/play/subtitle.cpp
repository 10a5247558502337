#include "play/subtitle.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"

namespace Kovra
{
static char16_t sSubtitle[512];
static bool sShowsSubtitles;
static bool sIsWanted = true, sIsWantedInPlay = true;

void SetSubtitle(const char16_t *text)
{
    FormatWideString(sSubtitle, sizeof(sSubtitle) / sizeof(*sSubtitle), u"%s", text);
}

const char16_t *GetSubtitle(bool inPlay)
{
    return (inPlay ? sIsWantedInPlay : sIsWanted) ? sSubtitle : u"";
}

void SetSubtitlesWanted(bool areWanted, bool inPlay)
{
    sIsWanted = areWanted;
    sIsWantedInPlay = areWanted && inPlay;
}

void SetSubtitlesShown(bool areShown)
{
    sShowsSubtitles = areShown;
    sSubtitle[0] = 0;
}

static bool PrintSubtitle()
{
    const char16_t *text = GetSubtitle(true);
    return *text != 0 && ConsolePrint(u"%s", text);
}

void RegisterSubtitleNames()
{
    RegisterCommand(u"Dravik2.HUD.SubtitlesPopFn", PrintSubtitle);
    RegisterBoolVariable(u"Dravik2.HUD.ShowSubtitles", &sShowsSubtitles);
}
}
