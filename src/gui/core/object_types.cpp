#include "gui/core/object_types.h"

#include "core/text/format.h"
#include "gui/core/menu_page.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/button.h"

namespace Kovra
{
template <class Object>
static GUIObject *Create()
{
    return new Object;
}

static constexpr GUIObject *(*kNotBuiltYet)() = nullptr;

// A new class is one line here and one pair of files.
static ObjectType sObjectTypes[] = {
    {GUIType::MenuPage, "MenuPage", 15, Create<MenuPage>},
    {GUIType::Image, "Image", 5, Create<ImageElement>},
    {GUIType::Text, "Text", 12, Create<TextElement>},
    {GUIType::Path, "Path", 1, kNotBuiltYet},
    {GUIType::Model, "Unknown", 5, kNotBuiltYet},
    {GUIType::StatusText, "StatusText", 5, kNotBuiltYet},
    {GUIType::FMV, "FMV", 2, kNotBuiltYet},
    {GUIType::Custom, "Custom", 0, kNotBuiltYet},
    {GUIType::Button, "Button", 5, Create<Button>},
    {GUIType::CheckBox, "CheckBox", 2, kNotBuiltYet},
    {GUIType::Slider, "Slider", 3, kNotBuiltYet},
    {GUIType::TextBox, "TextBox", 6, kNotBuiltYet},
    {GUIType::TextListBox, "TextListBox", 10, kNotBuiltYet},
    {GUIType::Group, "Group", 2, kNotBuiltYet},
    {GUIType::AnimImage, "AnimImage", 0, kNotBuiltYet},
    {GUIType::ProgressBar, "ProgressBar", 2, kNotBuiltYet},
    {GUIType::Numeric, "Numeric", 4, kNotBuiltYet},
    {GUIType::ListBox, "ListBox", 19, kNotBuiltYet, true},
    {GUIType::ListBoxEntry, "ListBoxEntry", 2, kNotBuiltYet, true},
    {GUIType::CarouselListBox, nullptr, 19, kNotBuiltYet, true}, // a ListBox with the flag for it
    {GUIType::DropDown, "DropDown", 1, kNotBuiltYet},
    {GUIType::Grid, "Grid", 1, kNotBuiltYet},
    {GUIType::ListView, "ListView", 2, kNotBuiltYet, true},
};

static u32 sWidgetCount;
static u32 sElementCount;
static u32 sPageCount;

Span<ObjectType> GetObjectTypes()
{
    return sObjectTypes;
}

const ObjectType *FindObjectType(GUIType type)
{
    for (const ObjectType &row : sObjectTypes)
    {
        if (row.mType == type)
        {
            return &row;
        }
    }
    return nullptr;
}

void ResetDefaultNames()
{
    sWidgetCount = 0;
    sElementCount = 0;
    sPageCount = 0;
}

static void SetDefaultName(GUIObject &object, const char *typeName)
{
    char name[64];
    const GUIType type = object.GetGUIObjectType();
    if (type == GUIType::MenuPage)
    {
        FormatString(name, sizeof(name), "MenuPage_%04d", sPageCount++);
    }
    else if (IsWidgetType(type))
    {
        FormatString(name, sizeof(name), "Widget_%s_%04d", typeName, sWidgetCount++);
    }
    else
    {
        FormatString(name, sizeof(name), "Element_%s_%04d", typeName, sElementCount++);
    }
    object.SetName(name);
}

GUIObject *CreateGUIObject(GUIType type, const Rect &designRect)
{
    const ObjectType *row = FindObjectType(type);
    if (!row || !row->mName || !row->mCreate)
    {
        return nullptr;
    }
    GUIObject *object = row->mCreate();
    object->SetDesignRect(designRect);
    object->SetFlag(kRotateUnitSquare, type == GUIType::Image);
    SetDefaultName(*object, row->mName);
    return object;
}
}
