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

const char16_t *GetSubtitle()
{
    return sIsWanted ? sSubtitle : u"";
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

static bool PrintSubtitle(bool showHelp)
{
    return showHelp || (sIsWantedInPlay && sSubtitle[0] != 0 && ConsolePrint(u"%s", sSubtitle));
}

void RegisterSubtitleNames()
{
    RegisterCommand(u"Dravik2.HUD.SubtitlesPopFn", PrintSubtitle);
    RegisterBoolVariable(u"Dravik2.HUD.ShowSubtitles", &sShowsSubtitles);
}
}
