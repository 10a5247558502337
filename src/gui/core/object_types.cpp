#include "gui/core/object_types.h"

#include "core/text/format.h"
#include "gui/core/menu_page.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/fmv_element.h"
#include "gui/elements/image_element.h"
#include "gui/elements/model_element.h"
#include "gui/elements/path_element.h"
#include "gui/elements/status_text_element.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/anim_image.h"
#include "gui/widgets/button.h"
#include "gui/widgets/check_box.h"
#include "gui/widgets/drop_down.h"
#include "gui/widgets/grid.h"
#include "gui/widgets/group.h"
#include "gui/widgets/list_box.h"
#include "gui/widgets/list_view.h"
#include "gui/widgets/numeric.h"
#include "gui/widgets/progress_bar.h"
#include "gui/widgets/slider.h"
#include "gui/widgets/text_box.h"
#include "gui/widgets/text_list_box.h"

namespace Kovra
{
template <class Object>
static GUIObject *Create()
{
    return new Object;
}

static GUIObject *CreateCarousel()
{
    ListBox *list = new ListBox;
    list->mListFlags = ListBox::Carousel;
    return list;
}

// A new class is one line here and one pair of files.
static ObjectType sObjectTypes[] = {
    {GUIType::MenuPage, "MenuPage", 15, Create<MenuPage>},
    {GUIType::Image, "Image", 5, Create<ImageElement>},
    {GUIType::Text, "Text", 12, Create<TextElement>},
    {GUIType::Path, "Path", 1, Create<PathElement>},
    {GUIType::Model, "Unknown", 5, Create<ModelElement>},
    {GUIType::StatusText, "StatusText", 5, Create<StatusTextElement>},
    {GUIType::FMV, "FMV", 2, Create<FMVElement>},
    {GUIType::Custom, "Custom", 0, Create<CustomElement>},
    {GUIType::Button, "Button", 5, Create<Button>},
    {GUIType::CheckBox, "CheckBox", 2, Create<CheckBox>},
    {GUIType::Slider, "Slider", 3, Create<Slider>},
    {GUIType::TextBox, "TextBox", 6, Create<TextBox>},
    {GUIType::TextListBox, "TextListBox", 10, Create<TextListBox>},
    {GUIType::Group, "Group", 2, Create<Group>},
    {GUIType::AnimImage, "AnimImage", 0, Create<AnimImage>},
    {GUIType::ProgressBar, "ProgressBar", 2, Create<ProgressBar>},
    {GUIType::Numeric, "Numeric", 4, Create<Numeric>},
    {GUIType::ListBox, "ListBox", 19, Create<ListBox>, true},
    {GUIType::ListBoxEntry, "ListBoxEntry", 2, Create<ListBoxEntry>, true},
    {GUIType::CarouselListBox, nullptr, 19, CreateCarousel, true},
    {GUIType::DropDown, "DropDown", 1, Create<DropDown>},
    {GUIType::Grid, "Grid", 1, Create<Grid>},
    {GUIType::ListView, "ListView", 2, Create<ListView>, true},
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
    if (!row || !row->mName)
    {
        return nullptr;
    }
    GUIObject *object = row->mCreate();
    object->SetDesignRect(designRect);
    object->SetFlag(kRotateUnitSquare, type == GUIType::Image);
    SetDefaultName(*object, row->mName);
    return object;
}

GUIObject *CreateChildObject(GUIObject &parent, GUIType type, const Rect &designRect, const Vector4 *colour)
{
    GUIObject *object = CreateGUIObject(type, designRect);
    if (!object || !parent.AddChild(object))
    {
        delete object;
        return nullptr;
    }
    object->mColour = colour ? *colour : object->mColour;
    return object;
}
}
