#include "gui/elements/row_content.h"

#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/text/format.h"
#include "core/text/parse.h"
#include "gui/core/reply_text.h"
#include "gui/elements/image_element.h"
#include "gui/elements/model_element.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/progress_bar.h"
#include "resources/textures/tiles.h"

#include <string_view>
#include <utility>

namespace Kovra
{
/// The one that is being filled.
static ListRow *sRow;

const GUICommandBinding *RowCommands::Find(u32 childId) const
{
    for (const Entry &entry : mEntries)
    {
        if (entry.mChildId == childId)
        {
            return entry.mCommand.mKey != 0 ? &entry.mCommand : nullptr;
        }
    }
    return nullptr;
}

void RowCommands::SetCommand(u32 childId, const char *name)
{
    for (Entry &entry : mEntries)
    {
        if (entry.mChildId == childId)
        {
            return SetBindingName(entry.mCommand, name);
        }
    }
    Entry entry{childId};
    SetBindingName(entry.mCommand, name);
    mEntries.GrowAndAppend(std::move(entry));
}

void RowCommands::ChangeChildId(u32 oldId, u32 newId)
{
    for (Entry &entry : mEntries)
    {
        entry.mChildId = oldId != 0 && entry.mChildId == oldId ? newId : entry.mChildId;
    }
}

void RowCommands::AddCopies(const RowCommands &source, const GUIObject &sourceParent, const GUIObject &parent)
{
    for (const Entry &entry : source.mEntries)
    {
        Entry copy{FindCopiedChildId(parent, sourceParent, entry.mChildId)};
        if (copy.mChildId != 0)
        {
            CopyBinding(copy.mCommand, entry.mCommand);
            mEntries.GrowAndAppend(std::move(copy));
        }
    }
}

static void TransferFields(RecordFields &fields, const RowCommands::Entry &entry)
{
    fields(entry.mChildId, entry.mCommand);
}

void RowCommands::TransferEntries(RecordFields &fields, u32 count) const
{
    if (fields.IsReading())
    {
        return fields.Elements(count, mEntries);
    }
    const Entry empty;
    for (u32 i = 0; i < count; ++i)
    {
        fields(i < mEntries.GetCount() ? mEntries[i] : empty);
    }
}

static void NoteChange()
{
    if (sRow)
    {
        sRow->mHasChanged = true;
    }
}

static bool IsSameRect(const Rect &a, const Rect &b)
{
    return a.mMin == b.mMin && a.mMax == b.mMax;
}

template <class Value>
static void Change(Value &value, const Value &wanted, bool isSame)
{
    if (!isSame)
    {
        value = wanted;
        NoteChange();
    }
}

bool ApplyImageSourceToTarget(const ImageSource &source)
{
    ImageElement *image = AsImage(GetPopulateTarget());
    if (!image)
    {
        return false;
    }
    image->mTile = source.mTile;
    if (source.mTile == 0 && source.mTexture != ImageSource::kSameTexture)
    {
        Change(image->mTexture, source.mTexture, image->mTexture == source.mTexture);
    }
    const Rect textureRect = source.mTile == 0 ? source.mTextureRect : Rect();
    if (source.mTile != 0 || source.mHasTextureRect)
    {
        Change(image->mTextureRect, textureRect, IsSameRect(image->mTextureRect, textureRect));
    }
    if (source.mHasPlace && !IsSameRect(image->mDesignRect, source.mPlace))
    {
        image->SetDesignRect(source.mPlace);
        NoteChange();
    }
    if (source.mHasColour)
    {
        Change(image->mColour, source.mColour, image->mColour == source.mColour);
    }
    return true;
}

bool ApplyImageSourceToRow(const ImageSource &source)
{
    return sRow && ApplyImageSourceToTarget(source);
}

static void SetTextIfChanged(TextElement &element, const char16_t *text)
{
    const char16_t *before = element.GetTextElementText();
    const bool isSame = before && text ? std::u16string_view(before) == text : before == text;
    if (isSame)
    {
        return;
    }
    if (text)
    {
        element.SetTextElementText(text);
    }
    else
    {
        element.ClearTextElementText();
    }
    NoteChange();
}

bool ApplyTextSourceToTarget(const TextSource &source)
{
    TextElement *text = AsText(GetPopulateTarget());
    if (!text)
    {
        return false;
    }
    if (source.mHasText)
    {
        SetTextIfChanged(*text, source.mText);
    }
    text->mColour = source.mHasColour ? source.mColour : text->mColour;
    text->mSize = source.mHasSize ? source.mSize : text->mSize;
    text->mOffset = source.mHasOffset ? source.mOffset : text->mOffset;
    return true;
}

/// Returns true if the command succeeds.
static bool FillTextByCommand(TextElement &element, const GUICommandBinding &command, const char *argument)
{
    const PopulateTargetScope scope(&element);
    return RunGUICommand(command,
                         argument,
                         [](const char16_t *text)
                         {
                             SetTextIfChanged(*AsText(GetPopulateTarget()), text);
                             return true;
                         });
}

/// Returns true if the row now has content.
static bool FillText(const ListRow &row, TextElement &text, const TextElement &model, const GUICommandBinding *command,
                     const char *argument, bool hasContent)
{
    if (row.mRevealsText)
    {
        text.SetTextRevealEnabled(row.mIndex == 0);
    }
    if (command && FillTextByCommand(text, *command, argument))
    {
        return true;
    }
    const bool isPlaceholder = command && !hasContent && model.mTextKey != 0;
    if (!command || isPlaceholder)
    {
        SetTextIfChanged(text, model.GetShownText());
    }
    return isPlaceholder;
}

static bool FillImage(ImageElement &image, const ImageElement &model, const GUICommandBinding *command,
                      const char *argument)
{
    if (command)
    {
        return RunGUICommand(*command, argument, image.GetPopulateCallback());
    }
    image.mTexture = model.mTexture;
    image.mTile = model.mTile;
    image.mTextureRect = model.mTextureRect;
    return false;
}

/// The command prints the numbers of the model, of its animation and of how that plays.
static bool FillModel(ModelElement &element, const ModelElement &model, const GUICommandBinding *command,
                      const char *argument)
{
    CommandAnswer answer;
    if (!command || !RunForAnswer(*command, argument, answer))
    {
        element.SetModel(model.mSettings.mModel, model.mSettings.mAnimation, model.mSettings.mAnimationParameter);
        return false;
    }
    i32 numbers[3] = {0, 0, 1}; // what is missing stays
    const char16_t *cursor = answer.mText;
    for (i32 &number : numbers)
    {
        (void)ParseInt(cursor, number);
        SkipWord(cursor);
    }
    element.SetModel(static_cast<u32>(numbers[0]), static_cast<u32>(numbers[1]), static_cast<u32>(numbers[2]));
    return answer.mSucceeded;
}

/// The command fills the texts on buttons and bars.
static bool FillWidget(const GUIObject &widget, const GUICommandBinding *command, const char *argument)
{
    bool hasContent = false;
    for (GUIObject *child : widget.GetOwnChildren())
    {
        TextElement *text = command ? AsText(child) : nullptr;
        hasContent |= text && FillTextByCommand(*text, *command, argument);
    }
    return hasContent;
}

static bool FillChild(const ListRow &row, GUIObject &child, const GUIObject &model, const char *argument,
                      bool hasContent)
{
    const GUICommandBinding *command = row.mContentCommands.Find(model.GetId());
    switch (child.GetGUIObjectType())
    {
    case GUIType::Image:
        return FillImage(*AsImage(&child), *AsImage(model), command, argument);
    case GUIType::Text:
        return FillText(row, *AsText(&child), *AsText(model), command, argument, hasContent);
    case GUIType::Model:
        return FillModel(*AsModel(&child), static_cast<const ModelElement &>(model), command, argument);
    case GUIType::ProgressBar:
        static_cast<ProgressBar &>(child).mItemIndex = static_cast<i32>(row.mIndex);
        return FillWidget(child, command, argument);
    case GUIType::Button:
        return FillWidget(child, command, argument);
    default:
        return false;
    }
}

/// Returns the row's copy of a template's child. Creates it if it is missing or has another type. Returns null if out
/// of memory.
static GUIObject *GetRowChild(GUIObject &row, const GUIObject &model, u32 place)
{
    const Span<GUIObject *const> children = row.GetOwnChildren();
    GUIObject *before = place < children.mCount ? children[place] : nullptr;
    if (before && before->GetGUIObjectType() == model.GetGUIObjectType())
    {
        return before;
    }
    GUIObject *child = CloneObject(&row, model);
    if (child && before)
    {
        row.RemoveChild(before);
        DeleteAfterUpdate(before);
        row.MoveChildTo(child, place);
    }
    NoteChange();
    return child;
}

/// Returns true if the command succeeds.
static bool RunVisibilityCommand(const GUICommandBinding *command, const char *argument, bool &outIsShown)
{
    CommandAnswer answer;
    const bool isRun = command && RunForAnswer(*command, argument, answer);
    outIsShown = !command || answer.mText[0] == '1';
    return isRun && answer.mSucceeded;
}

bool FillListRow(ListRow &row)
{
    char argument[16];
    FormatString(argument, sizeof(argument), "%u", row.mIndex);
    ListRow *outer = std::exchange(sRow, &row);
    bool hasContent = false;
    for (u32 place = 0; place < row.mTemplate.GetOwnChildren().mCount; ++place)
    {
        const GUIObject &model = *row.mTemplate.GetOwnChildren()[place];
        GUIObject *child = GetRowChild(row.mRow, model, place);
        if (!child)
        {
            break;
        }
        const PopulateTargetScope scope(child);
        bool isShown = true;
        hasContent |= RunVisibilityCommand(row.mVisibilityCommands.Find(model.GetId()), argument, isShown);
        hasContent |= FillChild(row, *child, model, argument, hasContent);
        if (!row.mIsAlone)
        {
            child->ReapplyVisibility();
            child->AnimateVisibility(!isShown || child->IsHidden(), true);
        }
    }
    bool isSeen = false;
    for (GUIObject *child : row.mRow.GetOwnChildren())
    {
        if (row.mIsAlone)
        {
            child->AnimateVisibility(!hasContent || child->IsHidden());
            isSeen |= !child->IsFullyHidden();
        }
    }
    sRow = outer;
    return hasContent || isSeen;
}
}
