#include "play/subtitle.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/text/format.h"

namespace Kovra
{
static char16_t sSubtitle[512];
static bool sShowsSubtitles;

void SetSubtitle(const char16_t *text)
{
    FormatWideString(sSubtitle, sizeof(sSubtitle) / sizeof(*sSubtitle), u"%s", text);
}

const char16_t *GetSubtitle()
{
    return sSubtitle;
}

void SetSubtitlesShown(bool areShown)
{
    sShowsSubtitles = areShown;
    sSubtitle[0] = 0;
}

static bool PrintSubtitle(bool showHelp)
{
    return showHelp || (sSubtitle[0] != 0 && ConsolePrint(u"%s", sSubtitle));
}

void RegisterSubtitleNames()
{
    RegisterCommand(u"Dravik2.HUD.SubtitlesPopFn", PrintSubtitle);
    RegisterBoolVariable(u"Dravik2.HUD.ShowSubtitles", &sShowsSubtitles);
}
}
