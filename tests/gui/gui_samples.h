#pragma once

// Objects for tests of the GUI and its files.

#include "core/text/name_hash.h"
#include "gui/core/events.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/object_records.h"
#include "gui/core/object_types.h"
#include "gui/elements/gui_element.h"
#include "gui/gui.h"
#include "gui/widgets/gui_widget.h"
#include "gui/widgets/input_bindings.h"

#include <algorithm>
#include <string>
#include <vector>

namespace Kovra
{
template <class T>
void Append(DynamicArray<T> &array, T value)
{
    if (array.GrowArray())
    {
        array.AppendToArray(std::move(value));
    }
}

inline void SetCommand(GUICommandBinding &binding, const char *name, const char *argument = nullptr)
{
    SetBindingName(binding, name);
    binding.mDefaultArgument.AssignText(argument);
}

template <class Object>
Object &Add(GUIObject &parent, const char *name, const Rect &place)
{
    Object *object = new Object;
    object->SetName(name);
    object->SetObjectId(HashName(name));
    object->SetDesignRect(place);
    parent.AddChild(object);
    return *object;
}

/// An element that records its draw calls.
class TestPicture : public GUIElement
{
public:
    TestPicture() : GUIElement(GUIType::Text) {}

    void DrawContent(u32 drawMask, const Rect &rect) override { sDrawn.push_back({GetName(), drawMask, rect}); }
    void Read(Stream &stream, u32 version) override
    {
        GUIElement::Read(stream, version);
        ReadChildObjects(stream, *this);
    }
    void Write(Stream &stream) const override
    {
        GUIElement::Write(stream);
        WriteChildObjects(stream, *this);
    }

    struct Drawn
    {
        std::string mName;
        u32 mMask;
        Rect mRect;
    };
    static inline std::vector<Drawn> sDrawn;
};

/// A minimal button for pages: opens a page and runs commands.
class TestButton : public GUIWidget
{
public:
    TestButton() : GUIWidget(GUIType::Button) {}

    bool IsBackButton() const override { return mIsBackButton; }
    bool OnInput(const GUIEvent &event) override
    {
        const u32 mask = event.mValue & kInputClick ? u32(kInputAccept) : event.mValue;
        const GUIInputBinding *binding = FindGUIInputBinding(mBindings, mask);
        if (binding && ClaimButtonPress(*GetRootPage()))
        {
            OpenMenuPage(binding->mTarget, true, true);
            RunGUIInputBindings(mBindings, mask, true, *this);
        }
        return true;
    }
    bool OnRollOn(const GUIEvent &event) override { return GUIWidget::OnRollOn(event) && EnterRollOnState(); }
    bool OnRollOff(const GUIEvent &event) override { return GUIWidget::OnRollOff(event) && EnterRollOffState(); }
    void Read(Stream &stream, u32 version) override
    {
        GUIWidget::Read(stream, version);
        ReadChildObjects(stream, *this);
        ReadRecord(stream, mBindings);
    }
    void Write(Stream &stream) const override
    {
        GUIWidget::Write(stream);
        WriteChildObjects(stream, *this);
        WriteRecord(stream, mBindings);
    }

    GUIInputBindingTable mBindings;
    bool mIsBackButton = false;
};

/// Replaces the real classes in the table of types by the test's own for its lifetime.
class TestTypes
{
public:
    TestTypes()
    {
        Replace(GUIType::Text, mText, []() -> GUIObject * { return new TestPicture; });
        Replace(GUIType::Button, mButton, []() -> GUIObject * { return new TestButton; });
    }
    ~TestTypes()
    {
        Replace(GUIType::Text, mText, mText);
        Replace(GUIType::Button, mButton, mButton);
    }

private:
    using Create = GUIObject *(*)();
    static void Replace(GUIType type, Create &outBefore, Create create)
    {
        for (ObjectType &row : GetObjectTypes())
        {
            if (row.mType == type)
            {
                outBefore = row.mCreate;
                row.mCreate = create;
            }
        }
    }

    Create mText = nullptr;
    Create mButton = nullptr;
};

inline GUICondition MakeCondition(const char *variable, const char *command, const char *text)
{
    GUICondition condition;
    condition.mVariable.SetBindingName(variable);
    SetCommand(condition.mCommand, command, "argument");
    condition.mCompareText.AssignText(text);
    condition.mCompare = GUICompare::Less;
    return condition;
}

inline void FillCommonRecord(GUIObject &object)
{
    object.mColour = {0.1f, 0.2f, 0.3f, 0.4f};
    object.mAnchorY = GUIObject::Anchor::ScaledAcross;
    object.mPivot = {0.5f, 1};
    object.mAlignFlags = 0x85;
    object.mVisibilityConditions.mMode = GUIConditionList::Mode::Odd;
    Append(object.mVisibilityConditions.mConditions, MakeCondition("A.B", nullptr, "1"));
    Append(object.mVisibilityConditions.mConditions, MakeCondition(nullptr, "C.D", nullptr));
    for (u32 kind = 0; kind <= 10; ++kind)
    {
        GUIProperty property;
        property.mType = static_cast<GUIPropertyType>(kind);
        property.mKind = static_cast<GUIProperty::Kind>(kind);
        const u32 words = kind == 4 || kind == 8 ? 4 : kind == 5 || kind == 10 ? 2 : 1;
        std::fill_n(property.mWords, words, 7 + kind);
        property.mText.AssignText("text");
        for (const char16_t c : {u'w', u'i', u'd', u'e', u'\0'})
        {
            Append(property.mWideText, c);
        }
        Append(object.mProperties, std::move(property));
    }
    GUIAnimationRef ref;
    SetAnimation(ref, "Slide");
    ref.mSpeed = 2;
    ref.mDelay = 0.5f;
    ref.mFlags = GUIAnimationRef::EndOnReset;
    Append(object.mAnimationRefs, std::move(ref));
    for (const u32 event : {u32(kEventShown), u32(kEventCondition1)})
    {
        GUIEventAction action;
        action.mEvent = event;
        action.mActions = kActionPlaySound | kActionPlayDialogue;
        action.mParam1 = 1;
        action.mParam2 = 2;
        Append(object.mEventActions.mEntries, std::move(action));
    }
    Append(object.mEventActions.mEntries[1].mConditions.mConditions, MakeCondition("E.F", nullptr, "2"));
    SetCommand(object.GetOrCreateCommands().mPopulate, "Test.Log", "x");
    object.mCommands->mVisibilityNumber = 3;
    object.mSwipeFactor = 0.25f;
    object.mFollowsSwipe = true;
}
}
