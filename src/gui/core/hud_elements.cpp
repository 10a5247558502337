#include "gui/gui.h"

namespace Kovra
{
namespace
{
struct CachedElement
{
    GUIObject *mObject = nullptr;
    bool mIsValid = false;
};
}

static constexpr u32 kMostElements = 89;

static Span<const NameHash> sPageNames;
static Span<const NameHash> sElementNames;
static CachedElement sElements[kMostElements];

void SetHUDElementNames(Span<const NameHash> pages, Span<const NameHash> elements)
{
    sPageNames = pages;
    sElementNames = elements;
    ClearHUDElementCache();
}

void ClearHUDElementCache()
{
    for (CachedElement &element : sElements)
    {
        element = {};
    }
}

GUIObject *GetCachedHUDElement(u32 element, u32 page, bool onlyIfOpen, bool refresh)
{
    if (element >= kMostElements || element >= sElementNames.mCount || page >= sPageNames.mCount)
    {
        return nullptr;
    }
    CachedElement &cached = sElements[element];
    if (cached.mIsValid && !refresh)
    {
        return cached.mObject;
    }
    const MenuPage *owner = FindMenuPage(sPageNames[page]);
    if (owner && (!onlyIfOpen || IsMenuPageOpen(sPageNames[page])))
    {
        cached = {owner->FindChildByNameHash(sElementNames[element], true), true};
    }
    return cached.mObject;
}
}
