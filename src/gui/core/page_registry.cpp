#include "gui/core/page_registry.h"

#include "core/console/print.h"
#include "core/containers/hash_table.h"
#include "core/containers/tree_map.h"
#include "core/threads/main_thread.h"
#include "gui/core/gui_frame.h"
#include "gui/core/object_records.h"
#include "gui/core/object_types.h"
#include "gui/core/open_pages.h"
#include "gui/core/virtual_screen.h"
#include "gui/gui.h"
#include "gui/widgets/gui_widget.h"
#include "resources/chunks/chunk_file.h"
#include "resources/loading/load_sets.h"

namespace Kovra
{
static constexpr u32 kMostPages = 160;

static DynamicArray<MenuPage *> sPages;
static DynamicArray<GUIObject *> sReleasedObjects;
static TreeMap<GUIWidget *> sFocusMap;
static constinit HashTable<u32> sIdUses{4096}; // objects by their id: old pages and their successors share some

void DeleteAfterUpdate(GUIObject *object)
{
    if (object && sReleasedObjects.GrowArray())
    {
        sReleasedObjects.AppendToArray(object);
    }
}

/// Makes sure that nothing finds the page or points to anything on it.
static void ForgetPage(MenuPage &page)
{
    EndTextEditOn(page);
    ForgetOpenPage(page);
    ClearHUDElementCache();
    DeleteAfterUpdate(&page);
}

bool RegisterMenuPage(MenuPage *page)
{
    CheckMainThread();
    if (sPages.GetCount() >= kMostPages || !sPages.GrowArray())
    {
        return false;
    }
    for (u32 i = sPages.GetCount(); i > 0; --i)
    {
        MenuPage *older = sPages[i - 1];
        if (older->GetNameHash() == page->GetNameHash())
        {
            sPages[i - 1] = page;
            ForgetPage(*older);
            return true;
        }
    }
    sPages.AppendToArray(page);
    return true;
}

MenuPage *CreateMenuPage(const char *name, const Rect &designRect)
{
    MenuPage *page = AsPage(CreateGUIObject(GUIType::MenuPage, designRect));
    if (name)
    {
        page->SetName(name);
    }
    page->SetObjectId(page->GetNameHash());
    if (!RegisterMenuPage(page))
    {
        delete page;
        return nullptr;
    }
    return page;
}

MenuPage *FindMenuPage(u32 id)
{
    for (MenuPage *page : sPages)
    {
        if (id != 0 && page->GetId() == id)
        {
            return page;
        }
    }
    return nullptr;
}

Span<MenuPage *const> GetMenuPages()
{
    return sPages;
}

static void ReleasePageAt(u32 index)
{
    MenuPage *page = sPages[index];
    sPages.RemoveArrayElements(index);
    ForgetPage(*page);
}

bool ReleaseMenuPage(u32 id)
{
    for (u32 i = 0; id != 0 && i < sPages.GetCount(); ++i)
    {
        if (sPages[i]->GetId() == id)
        {
            ReleasePageAt(i);
            return true;
        }
    }
    return false;
}

void DestroyAllMenuPages()
{
    ClearOpenPageList();
    while (!sPages.IsEmpty())
    {
        ReleasePageAt(sPages.GetCount() - 1);
    }
}

namespace
{
class PageSetListener final : public LoadSetListener
{
public:
    void ReleaseLoadSet(u32 set) override
    {
        for (u32 i = sPages.GetCount(); i > 0; --i)
        {
            if (i <= sPages.GetCount() && sPages[i - 1]->mLoadSet == static_cast<i32>(set))
            {
                ReleasePageAt(i - 1);
            }
        }
    }
};
}

static PageSetListener sSetListener;

void FollowLoadSets(bool follow)
{
    RemoveLoadSetListener(sSetListener);
    if (follow)
    {
        AddLoadSetListener(sSetListener);
    }
}

void DeleteReleasedObjects()
{
    while (!sReleasedObjects.IsEmpty())
    {
        const u32 last = sReleasedObjects.GetCount() - 1;
        GUIObject *object = sReleasedObjects[last];
        sReleasedObjects.TruncateArray(last);
        delete object;
    }
}

GUIObject *FindGUIObject(u32 id)
{
    if (MenuPage *page = FindMenuPage(id))
    {
        return page;
    }
    for (const MenuPage *page : sPages)
    {
        if (GUIObject *object = page->FindChildById(id))
        {
            return object;
        }
    }
    return nullptr;
}

bool IsObjectIdTaken(u32 id)
{
    return sIdUses.FindHashEntry(id) != nullptr;
}

void CountObjectIds(u32 oldId, u32 newId)
{
    if (u32 *uses = sIdUses.FindHashEntry(oldId); uses && --*uses == 0)
    {
        sIdUses.RemoveHashEntry(oldId);
    }
    if (u32 *uses = sIdUses.FindHashEntry(newId))
    {
        ++*uses;
    }
    else if (newId != 0)
    {
        sIdUses.InsertHashEntry(newId, 1);
    }
}

void EnterFocusMap(GUIWidget &widget)
{
    if (GUIWidget **entry = sFocusMap.FindTreeMapEntry(widget.GetId()))
    {
        *entry = &widget;
    }
    else if (widget.GetId() != 0)
    {
        sFocusMap.InsertTreeMapEntry(widget.GetId(), &widget);
    }
}

void LeaveFocusMap(const GUIObject &widget)
{
    GUIWidget **entry = sFocusMap.FindTreeMapEntry(widget.GetId());
    if (entry && *entry == &widget)
    {
        sFocusMap.RemoveTreeMapEntry(widget.GetId());
    }
}

GUIWidget *FindInFocusMap(u32 id)
{
    GUIWidget **entry = sFocusMap.FindTreeMapEntry(id);
    return entry ? *entry : nullptr;
}

void WritePageChunk(Stream &stream, const MenuPage &page)
{
    BeginChunk(stream, ChunkCode("UIMP"), 0, 0);
    WriteChildRecord(stream, page);
    EndChunk(stream);
}

/// Events and the focus find widgets by id.
static void PrepareWidgets(GUIObject &parent)
{
    for (GUIObject *child : parent.GetOwnChildren())
    {
        if (GUIWidget *widget = AsWidget(child))
        {
            widget->AssignUniqueId();
            EnterFocusMap(*widget);
        }
        PrepareWidgets(*child);
    }
}

static void ReadPage(const ChunkHeader &header, Stream &stream, MenuPage &page)
{
    const u32 version = ReadStreamU32(stream);
    const bool isPage = ReadStreamU32(stream) == static_cast<u32>(GUIType::MenuPage);
    if (isPage && header.mVersion == 0 && version <= FindObjectType(GUIType::MenuPage)->mNewestVersion)
    {
        return page.Read(stream, version);
    }
    page.GUIObject::Read(stream, version); // for its name
    stream.Fail(isPage ? "the page is newer than this program" : "not a page");
}

bool ReadPageChunk(const ChunkHeader &header, Stream &stream)
{
    CheckMainThread();
    MenuPage *page = new MenuPage;
    ReadPage(header, stream, *page);
    if (stream.mChunk.mState == Stream::ChunkState::InBody && stream.GetPosition() > stream.mChunk.mEnd)
    {
        stream.Fail("the page goes on behind its end");
    }
    if (!stream.HasFailed() && !RegisterMenuPage(page))
    {
        stream.Fail("there are too many pages");
    }
    char object[64];
    TakeFailedObjectName(object);
    if (stream.HasFailed())
    {
        ConsolePrint(u"%s: page '%s' is left out, in '%s': %s",
                     GetChunkFileName(),
                     page->GetName(),
                     object[0] ? object : page->GetName(),
                     stream.GetFailure());
        delete page;
        return false;
    }
    page->mLoadSet = GetLoadContext().mSet;
    if (page->mModal)
    {
        RequestGUIOutputTexture();
    }
    PrepareWidgets(*page);
    FitPageToScreen(*page);
    return true;
}
}
