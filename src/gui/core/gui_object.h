#pragma once

// Everything that a page shows is a GUIObject: the page at the root, widgets that take input, elements that are only
// drawn. A parent owns its children.
//
//     Draw        each frame, into mRect
//     Update      each frame, before that
//     Layout      places an object and all below it: design rectangles are in the units of the parent's own, Layout
//                 takes units of the virtual screen (virtual_screen.h), mRect is in pixels
//     Read/Write  the object's record in a page's file (object_records.h)
//
// A new class adds one line to object_types.cpp. Objects are found by id, a hash that data gives them and that is
// unique over all pages. Pages are only deleted at the end of UpdateGUI, so no command that an object runs can delete
// it. Objects that were removed from a page are deleted with DeleteAfterUpdate.
//
// Main thread.

#include "gui/core/animation.h"
#include "gui/gui_types.h"

namespace Kovra
{
class MenuPage;
class RecordFields;

class GUIObject
{
public:
    /// For CopyPart.
    enum class Part : u32
    {
        AnimationRefs = 1,
        Properties,
        VisibilityConditions,
        Layout,
        Settings, // colour, blend mode, and what the class adds
        EventActions,
        PageSettings,
        TextStyle
    };

    /// How an object's pivot moves along one axis when its parent isn't as large as designed.
    enum class Anchor : u32
    {
        Near,
        Centre,
        Far,
        Scaled,
        ScaledAcross // by the other axis's scale
    };

    enum AlignFlags : u8
    {
        AlignLeft = 0x01,
        AlignRight = 0x02,
        AlignTop = 0x04,
        AlignBottom = 0x08
    };

    explicit GUIObject(GUIType type) : mType(type) {}
    virtual ~GUIObject();
    GUIObject(const GUIObject &) = delete;
    GUIObject &operator=(const GUIObject &) = delete;

    GUIType GetGUIObjectType() const { return mType; }
    u32 GetId() const { return mId; }
    NameHash GetNameHash() const { return mNameHash; }
    const char *GetName() const { return mName.GetText() ? mName.GetText() : ""; }
    virtual void SetName(const char *name);

    /// Sets the id and notifies the parent.
    void SetObjectId(u32 id);
    /// Assigns a random id, unless the object has one.
    void AssignUniqueId();

    // The tree. Children are drawn in their order.

    virtual GUIObject *GetParent() const { return mParent; }
    virtual u32 GetChildCount() const { return mChildren.GetCount(); }
    /// Returns null past the last child.
    virtual GUIObject *GetChild(u32 index) const { return index < mChildren.GetCount() ? mChildren[index] : nullptr; }
    /// Children without the rows and templates that some classes count too.
    Span<GUIObject *const> GetOwnChildren() const { return mChildren; }
    /// Takes ownership. Returns false, without taking ownership, if the object refuses the child.
    virtual bool AddChild(GUIObject *child);
    /// Returns the child to the caller's ownership. Returns false if it isn't a child of this object.
    virtual bool RemoveChild(GUIObject *child);
    bool MoveChildTo(GUIObject *child, u32 index);
    /// Called when a child's id changes, for objects that refer to their children by id.
    virtual void OnChildIdChanged(u32 /*oldId*/, u32 /*newId*/) {}

    /// Searches all levels below the object. Returns null for 0, which is no id.
    virtual GUIObject *FindChildById(u32 id) const;
    GUIObject *FindChildByNameHash(NameHash name, bool recursive) const;
    /// Returns null if the object isn't on a page.
    MenuPage *GetRootPage() const;

    // Each frame

    /// stateMask: states of the widgets above and of the page.
    virtual void Draw(u32 stateMask) = 0;
    /// seconds: real time, because menus keep running while the game is paused.
    virtual void Update(f32 seconds);
    /// Returns the input flags that it has consumed.
    virtual u32 ProcessInput(const GUIInput &) { return 0; }
    /// Called when its page opens.
    virtual void Initialise(bool restart);

    // Place

    virtual void Layout(const Rect &rect);
    /// Lays the object out in a rectangle given in pixels.
    void SetScreenRect(const Rect &rect);
    virtual void SetDesignRect(const Rect &rect) { mDesignRect = rect; }
    const Rect &GetRect() const { return mRect; }
    /// Returns the area that is really covered, for classes where that depends on the content.
    virtual Rect GetScreenRect() { return mRect; }
    /// Offset of the children, in pixels.
    virtual Vector2 GetOrigin() const { return {}; }
    /// Moves the object and all below it, in pixels. Ignores distances up to a hundredth of a pixel.
    void MoveBy(const Vector2 &distance);
    void MoveTo(const Vector2 &point) { MoveBy(point - mRect.mMin); }
    /// Grows the design rectangles around their children's. Old pages need it.
    void FitToChildren();
    virtual bool ContainsPoint(const Vector2 &point) const { return RectContains(mRect, point); }
    /// Returns the topmost widget at a point.
    virtual GUIObject *FindChildAt(const Vector2 &point);
    /// Gets the rectangle to which its children are clipped. Returns false if there is none.
    virtual bool GetClipRect(Rect &outRect) const;
    virtual void PropagateAlignFlags();
    virtual void PropagateAnchors();

    // Visibility. Conditions and a command decide; a hidden object is still drawn until its animation has ended.

    bool IsHidden() const { return mFlags & kHidden; }
    bool IsFullyHidden() const { return mFlags & kFullyHidden; }
    /// Sets the flag only, without an animation.
    void SetHidden(bool hidden) { SetFlag(kHidden, hidden); }
    void AnimateVisibility(bool hide, bool immediate = false);
    /// Checks the conditions and the command. Returns true if the visibility has changed.
    bool UpdateVisibility(bool animate);
    /// Checks only the conditions, also those of all objects below it.
    void ReapplyVisibility();
    /// For a page that opens: checks the conditions like ReapplyVisibility, but hides objects at once.
    void RefreshVisibility();

    // Events

    /// Runs the actions that data attaches to an event of the object.
    virtual void FireEvent(u32 event, bool recurse);
    /// Handles an event for this object. Returns whether it was handled.
    virtual bool HandleGUIEvent(const GUIEvent &) { return false; }
    /// Handles an event for this object or one below it. Returns whether it was handled.
    virtual bool RouteGUIEvent(const GUIEvent &event);
    /// Ends typing into the object.
    virtual void EndEdit(bool /*accepted*/) {}
    /// Returns the sink for the output of the object's populate command, which gets a null text if the command fails.
    /// Null for objects that can't be filled. While the sink is called, GetPopulateTarget() returns the object.
    virtual ConsoleSink GetPopulateCallback() const { return nullptr; }

    // How long an event keeps the object and all below it busy, in seconds.

    /// Counts the animations that apply to the event's state.
    virtual f32 GetEventDuration(u32 event) const;
    /// Counts the animations that the event plays.
    f32 GetEventActionDuration(u32 event) const;
    f32 GetTransitionDuration(PageState state) const;

    // Records and copies

    /// Reads a record of this version, see object_types.cpp. The parent is known, but has the child only afterwards. A
    /// class reads its base first, then its own fields, and its children where the record has them. Invalid data fails
    /// the stream, and the whole page is dropped.
    virtual void Read(Stream &stream, u32 version);
    /// Writes the newest version.
    virtual void Write(Stream &stream) const;
    /// Lists the fields for both. `version` is above all numbers while writing.
    virtual void TransferFields(RecordFields &fields, u32 version) const;
    /// Copies everything except name, id and tree.
    virtual void CopyFrom(const GUIObject &source);
    virtual void CopyPart(const GUIObject &source, Part part);

    void SetFlag(u32 flags, bool on) { mFlags = on ? mFlags | flags : mFlags & ~flags; }

    /// Returns null if there is no such property.
    const GUIProperty *FindProperty(GUIPropertyType type) const;
    /// Returns null if there are already 255.
    GUIProperty *AddProperty(u32 stateMask, GUIPropertyType type);
    /// Creates the commands if there are none.
    GUIObjectCommands &GetOrCreateCommands();

    u32 mFlags = 0;              // GUIObjectFlags
    Vector4 mColour{1, 1, 1, 1}; // red, green, blue, alpha
    u32 mBlendMode = 1;
    Rect mDesignRect{{}, {}};
    Anchor mAnchorX = Anchor::Near;
    Anchor mAnchorY = Anchor::Near;
    Vector2 mPivot; // the point that the anchors move, as a part of the design rectangle
    u8 mAlignFlags = 0;
    GUIConditionList mVisibilityConditions;
    DynamicArray<GUIProperty> mProperties;
    DynamicArray<GUIAnimationRef> mAnimationRefs;
    GUIEventActionTable mEventActions;
    GUIObjectCommands *mCommands = nullptr; // owned
    f32 mSwipeFactor = 1;                   // how far it moves with its page's swipe
    bool mFollowsSwipe = false;

protected:
    /// Tells the children that their page opens or closes.
    void TellChildren(GUIEventKind kind);
    /// For objects that a class owns besides its children, such as the rows of a list: this becomes their parent.
    void AdoptObject(GUIObject &object) { object.mParent = this; }
    /// Lays one child or adopted object out by its design rectangle.
    void PlaceChild(GUIObject &child);

    Rect mRect{{}, {}};
    DynamicArray<GUIObject *> mChildren;

private:
    friend GUIObject *ReadChildRecord(Stream &stream, GUIObject &parent);

    void RunPopulateCommand();
    void UpdateConditionEvents();
    Vector2 GetAxisScale(const Vector2 &scale) const;
    void LayoutChild(GUIObject &child, const Rect &rect, const Vector2 &pageScale, const Vector2 &offset);

    GUIType mType;
    u32 mId = 0;
    NameHash mNameHash = 0;
    DynamicString mName;
    GUIObject *mParent = nullptr;
    f32 mHideTimer = 0; // seconds until it is fully hidden
    u32 mConditionMask = 0;
};

/// Deletes an object at the end of UpdateGUI. Remove it from its parent first. Ignores null.
void DeleteAfterUpdate(GUIObject *object);

/// Adds copies of all children of `source`, with ids of their own, to `parent`.
void CloneTree(const GUIObject &source, GUIObject &parent);

/// Copies an object and all below it. Without a name the copy takes the source's, made unique below its parent. Returns
/// null if the parent refuses the copy. Without a parent, the caller owns it.
GUIObject *CloneObject(GUIObject *parent, const GUIObject &source, const char *name = nullptr);
}
