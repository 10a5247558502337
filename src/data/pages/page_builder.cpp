#include "data/pages/page_builder.h"

#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "data/sounds/music_cues.h"
#include "gui/core/page_registry.h"
#include "gui/elements/draw_overrides.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string>
#include <utility>

namespace Kovra
{
static constexpr Rect kPagePlace = {{}, Look::kPageSize};
static constexpr f32 kMenuWidth = 440;
static constexpr f32 kLabelInset = 30; // room for the diamond of a menu's line

void AdoptObject(GUIObject &parent, GUIObject *object, const Rect &place, const char *name)
{
    const std::string fullName = name ? std::string(parent.GetRootPage()->GetName()) + '.' + name
                                      : std::string(parent.GetName()) + '.' + std::to_string(parent.GetChildCount());
    object->SetName(fullName.c_str());
    object->SetObjectId(object->GetNameHash());
    object->SetDesignRect(place);
    parent.AddChild(object);
}

static MenuPage &SetUpPage(MenuPage &page, const char *name)
{
    page.SetName(name);
    page.SetObjectId(page.GetNameHash());
    page.SetDesignRect(kPagePlace);
    page.mPageFlags = kBackStop | kHandleBack | kFillScreen;
    Animate(page, Look::kPageFade);
    return page;
}

PageBuilder::PageBuilder(const char *name)
    : mBody(AddObject<Group>(SetUpPage(mPage, name), kPagePlace, "Body")),
      mFooter(AddObject<Group>(mPage, kPagePlace, "Footer"))
{
    // On higher screens both keep their size, and their pivots move them.
    mBody.mAnchorY = mFooter.mAnchorY = GUIObject::Anchor::Scaled;
    mBody.mPivot = {0, 0.5f};
    mFooter.mPivot = {0, 1};
}

void PageBuilder::ShowBackdrop()
{
    mPage.mChildPages.GrowAndAppend(HashName(Names::kBackdropPage));
}

void PageBuilder::PlayMusic()
{
    GUIEventAction action;
    action.mEvent = kEventPageOpen;
    action.mActions = kActionPlayMusic;
    action.mParam2 = u32(MusicMood::Menus);
    mPage.mEventActions.mEntries.GrowAndAppend(std::move(action));
}

void PageBuilder::AllowGoingBack()
{
    mPage.mPageFlags |= kAllowBack | kCloseOnBack;
}

namespace
{
struct InputSign
{
    u32 mInput;
    const char *mKey;  // name of a key
    const char *mSign; // sign of the pad's button
};
}

static constexpr InputSign kInputSigns[] = {{kInputAccept, "KEY_RETURN", "Sign.Accept"},
                                            {kInputBack, "KEY_ESCAPE", "Sign.Back"},
                                            {kInputX, "KEY_F1", "Sign.X"},
                                            {kInputY, "KEY_F2", "Sign.Y"},
                                            {kInputStart, "KEY_F5", "Sign.Start"},
                                            {kInputPrevious, "KEY_PAGE_UP", "Sign.Previous"},
                                            {kInputNext, "KEY_PAGE_DOWN", "Sign.Next"}};

static const InputSign &GetInputSign(u32 input)
{
    const InputSign *sign = kInputSigns;
    while (sign->mInput != input && sign + 1 != std::end(kInputSigns))
    {
        ++sign;
    }
    return *sign;
}

void PageBuilder::AddHint(f32 x, const KeyHint &hint)
{
    constexpr f32 kTop = 644;
    constexpr f32 kHeight = 30;
    constexpr f32 kKeyWidth = 75;
    constexpr f32 kLabelWidth = 120;
    const InputSign &sign = GetInputSign(hint.mInput);
    const Rect whole = MakePlace(x, kTop, kKeyWidth + kLabelWidth, kHeight);
    const auto addLabel = [&](GUIObject &parent, f32 signWidth)
    {
        const Rect place = MakePlace(signWidth + 10, 0, kLabelWidth - 10, kHeight);
        return &AddText(parent, place, hint.mLabel, Look::kHintSize);
    };

    Group &pad = AddObject<Group>(mFooter, whole);
    ShowForPad(pad, true);
    AddText(pad, MakePlace(0, 0, kHeight, kHeight), sign.mSign, 0.74f, Look::kBright, kTextCentre);
    addLabel(pad, kHeight);

    GUIWidget *keys;
    const bool isBack = hint.mInput == kInputBack;
    const bool canBeClicked = isBack || hint.mCommand;
    if (hint.mCommand && !isBack)
    {
        AddHotKey(mFooter, hint.mInput, hint.mCommand);
    }
    if (canBeClicked)
    {
        Button &button = AddObject<Button>(mFooter, whole);
        button.mButtonFlags = isBack ? u32(Button::GoesBack) : 0;
        BindInput(button, kInputAccept, hint.mCommand);
        if (!mPage.mPreferredFocus.IsEmpty())
        {
            button.mNeighbours[GUIWidget::Up] = mPage.mPreferredFocus[0];
        }
        keys = &button;
    }
    else
    {
        keys = &AddObject<Group>(mFooter, whole);
    }
    ShowForPad(*keys, false);
    if (hint.mShownWhen)
    {
        ShowWhenAnswered(pad, hint.mShownWhen, nullptr, "1");
        ShowWhenAnswered(*keys, hint.mShownWhen, nullptr, "1");
    }
    const Rect key = MakePlace(0, 0, kKeyWidth, kHeight);
    AddImage(*keys, key, WithAlpha(Look::kMuted, 0.7f), Look::kKeyTexture);
    AddText(*keys, key, sign.mKey, 0.5f, Look::kBright, kTextCentre).mTextCategory = HashName(Names::kPlatformTexts);
    TextElement *label = addLabel(*keys, kKeyWidth);
    if (canBeClicked)
    {
        Animate(*label, Look::kFocusColour);
    }
}

void PageBuilder::AddHints(bool canGoBack, std::initializer_list<KeyHint> more, const char *select)
{
    constexpr f32 kStep = 205;
    f32 x = Look::kMargin;
    const auto add = [&](const KeyHint &hint) { AddHint(std::exchange(x, x + kStep), hint); };
    if (select)
    {
        add({select, kInputAccept});
    }
    if (canGoBack)
    {
        add({"Hint.Back", kInputBack});
    }
    for (const KeyHint &hint : more)
    {
        add(hint);
    }
}

void PageBuilder::Write(DataSet &data, const char *file)
{
    WritePageChunk(data.File(file), mPage);
}

ImageElement &AddImage(GUIObject &parent, const Rect &place, const Vector4 &colour, const char *texture)
{
    ImageElement &image = AddObject<ImageElement>(parent, place);
    image.mColour = colour;
    image.SetImageTexture(texture, true);
    return image;
}

ImageElement &AddShade(GUIObject &parent, const Rect &place, const Vector4 &colour)
{
    ImageElement &image = AddImage(parent, place, colour);
    image.mFlags |= kCornerColours;
    image.mCornerColours[0] = image.mCornerColours[2] = PackColourARGB(colour);
    image.mCornerColours[1] = image.mCornerColours[3] = PackColourARGB(WithAlpha(colour, 0));
    return image;
}

static ImageElement &AddDiamond(GUIObject &parent, const Vector2 &middle, f32 size)
{
    const Rect place = MakePlace(middle.x - size / 2, middle.y - size / 2, size, size);
    return AddImage(parent, place, Look::kAccent, Look::kDiamondTexture);
}

static ImageElement &AddLine(GUIObject &parent, f32 left, f32 y, f32 width)
{
    return AddImage(parent, MakePlace(left, y - 3, width, 6), Look::kAccent, Look::kLineTexture);
}

void AddOrnament(GUIObject &parent, const Vector2 &middle, f32 width)
{
    AddLine(parent, middle.x - width / 2, middle.y, width);
    AddDiamond(parent, middle, 14);
}

TextElement &AddText(GUIObject &parent, const Rect &place, const char *key, f32 size, const Vector4 &colour, u32 flags)
{
    TextElement &text = AddObject<TextElement>(parent, place);
    text.SetTextKey(HashName(Names::kMenuTexts), HashName(key));
    text.mSize = size;
    text.mColour = colour;
    text.mTextFlags |= kTextMiddle | flags;
    return text;
}

static std::vector<BlueprintAttributeData> sHeadings; // of all pages so far

TextElement &AddHeading(GUIObject &parent, const char *key, f32 line)
{
    const NameHash page = parent.GetRootPage()->GetNameHash();
    if (std::ranges::find(sHeadings, page, &BlueprintAttributeData::mName) == sHeadings.end())
    {
        sHeadings.push_back(BlueprintAttributeData::Hash(page, HashName(key)));
    }
    AddLine(parent, Look::kMargin, line, kMenuWidth).mTextureRect = {{0.5f, 0}, {1, 1}};
    return AddText(parent, MakePlace(Look::kMargin - 3, line - 84, 560, 80), key, Look::kHeadingSize, Look::kBright);
}

void AddMenuHeadings(DataSet &data)
{
    data.AddBlueprint(Names::kMenuHeadings, {HashName(Names::kMenuHeadings), 0, sHeadings});
    sHeadings.clear();
}

void AddFortPicture(GUIObject &parent)
{
    constexpr f32 kGlowSize = 70;
    AddImage(parent, Look::kWholeScreen, Look::kWhite, Look::kFortTexture);
    f32 speed = 1;
    for (const Vector2 &lamp : Look::kFortLamps)
    {
        const Rect place = MakePlace(lamp.x - kGlowSize / 2, lamp.y - kGlowSize / 2, kGlowSize, kGlowSize);
        ImageElement &glow = AddImage(parent, place, WithAlpha(Look::kAccent, 0.55f), Look::kGlowTexture);
        Animate(glow, Look::kFlicker);
        glow.mAnimationRefs[0].mSpeed = speed;
        speed *= 0.83f; // never in step with the others
    }
    const Rect valley = {{Look::kWholeScreen.mMin.x, 480}, {Look::kWholeScreen.mMax.x, 680}};
    Animate(AddImage(parent, valley, MakePaint(0x7C86B0, 0.3f), Look::kMistTexture), Look::kDrift);
}

void Animate(GUIObject &object, const char *animation)
{
    GUIAnimationRef ref;
    SetAnimation(ref, animation);
    object.mAnimationRefs.GrowAndAppend(std::move(ref));
}

void ShowWhen(GUIObject &object, const char *variable, const char *value)
{
    GUICondition condition;
    condition.mVariable.SetBindingName(variable);
    condition.mCompareText.AssignText(value);
    object.mVisibilityConditions.mConditions.GrowAndAppend(std::move(condition));
}

void ShowWhenAnswered(GUIObject &object, const char *command, const char *argument, const char *value)
{
    GUICondition condition;
    SetBindingName(condition.mCommand, command);
    condition.mCommand.mDefaultArgument.AssignText(argument);
    condition.mCompareText.AssignText(value);
    object.mVisibilityConditions.mConditions.GrowAndAppend(std::move(condition));
}

void ShowForPad(GUIObject &object, bool isForPad)
{
    ShowWhen(object, "Player.UsingGamePad", isForPad ? "1" : "0");
}

void FillFrom(GUIObject &object, const char *command)
{
    SetBindingName(object.GetOrCreateCommands().mPopulate, command);
}

static void AddInputCommand(GUIInputBindingTable &table, u32 input, const char *command, const char *argument)
{
    GUIInputBinding &binding = *AddGUIInputBinding(table, input);
    if (command)
    {
        GUICommandBinding call;
        SetBindingName(call, command);
        call.mDefaultArgument.AssignText(argument);
        binding.mCommands.GrowAndAppend(std::move(call));
    }
}

void BindInput(Button &button, u32 input, const char *command, const char *argument)
{
    AddInputCommand(button.mInputBindings, input, command, argument);
}

void BindInput(ListBox &list, u32 input, const char *command)
{
    AddInputCommand(list.mInputBindings, input, command, nullptr);
}

void AddFocusLabel(GUIWidget &widget, const char *key, bool isCentred, f32 right)
{
    const Vector2 size = GetRectSize(widget.mDesignRect);
    const Rect whole = {{}, size};
    if (isCentred)
    {
        Animate(AddImage(widget, whole, WithAlpha(Look::kAccent, 0.22f), Look::kGlowTexture), Look::kFocusFade);
        Animate(AddLine(widget, 0, size.y - 3, size.x), Look::kFocusFade);
    }
    else
    {
        Animate(AddShade(widget, whole, WithAlpha(Look::kAccent, 0.16f)), Look::kFocusFade);
        Animate(AddDiamond(widget, {kLabelInset / 2, size.y / 2}, 12), Look::kFocusFade);
    }
    const Rect place = {{isCentred ? 0 : kLabelInset, 0}, {right != 0 ? right : size.x, size.y}};
    Animate(AddText(widget, place, key, Look::kItemSize, Look::kMuted, isCentred ? u32(kTextCentre) : 0),
            Look::kFocusColour);
}

Button &AddButton(GUIObject &parent, const Rect &place, const MenuItem &item, bool isCentred)
{
    const char *dot = std::strrchr(item.mKey, '.');
    Button &button = AddObject<Button>(parent, place, dot ? dot + 1 : item.mKey);
    button.mButtonFlags = (item.mPage ? u32(Button::ClosesPage) : 0) | (item.mIsBack ? u32(Button::BackSound) : 0) |
                          (item.mGoesBack ? u32(Button::GoesBack) : 0);
    BindInput(button, kInputAccept, item.mCommand, item.mArgument);
    button.mInputBindings.mEntries[0].mTarget = HashName(item.mPage);
    AddFocusLabel(button, item.mKey, isCentred);
    return button;
}

std::vector<GUIWidget *> AddMenu(GUIObject &parent, std::initializer_list<MenuItem> items, f32 top)
{
    std::vector<GUIWidget *> buttons;
    f32 y = top;
    for (const MenuItem &item : items)
    {
        const Rect place = MakePlace(Look::kMargin - kLabelInset, y, kMenuWidth, Look::kRowHeight);
        buttons.push_back(&AddButton(parent, place, item));
        y += Look::kRowHeight;
    }
    LinkColumn(buttons);
    PreferFocus(*buttons.front());
    return buttons;
}

GUIWidget &AddLineAbove(GUIObject &parent, const char *heading, const MenuItem &item, const char *variable,
                        bool shownWhen, const char *headingCommand)
{
    constexpr f32 kTop = Look::kMenuTop - Look::kRowHeight;
    for (const bool isShown : {false, true})
    {
        Group &group = AddObject<Group>(parent, {{}, Look::kPageSize});
        TextElement &text = AddHeading(group, heading, (isShown ? kTop : Look::kMenuTop) - 30);
        if (headingCommand)
        {
            FillFrom(text, headingCommand);
        }
        ShowWhen(group, variable, isShown == shownWhen ? "1" : "0");
    }
    GUIWidget &line = *AddMenu(parent, {item}, kTop).front();
    ShowWhen(line, variable, shownWhen ? "1" : "0");
    return line;
}

void AddChoice(GUIWidget &line, const char *command)
{
    constexpr f32 kWidth = 180;
    const Rect place = MakePlace(kMenuWidth - kWidth - kLabelInset, 0, kWidth, GetRectSize(line.mDesignRect).y);
    FillFrom(AddText(line, place, nullptr, Look::kBodySize, Look::kBright, kTextRight), command);
}

void LinkColumn(const std::vector<GUIWidget *> &widgets)
{
    GUIWidget *above = widgets.back();
    for (GUIWidget *widget : widgets)
    {
        widget->mNeighbours[GUIWidget::Up] = above->GetId();
        above->mNeighbours[GUIWidget::Down] = widget->GetId();
        above = widget;
    }
}

void PreferFocus(GUIWidget &widget)
{
    widget.GetRootPage()->mPreferredFocus.GrowAndAppend(widget.GetId());
}

void AddHotKey(GUIObject &parent, u32 input, const char *command)
{
    Button &button = AddObject<Button>(parent, {{}, {}});
    button.mButtonFlags = Button::HotKey;
    BindInput(button, input, command);
}
}
