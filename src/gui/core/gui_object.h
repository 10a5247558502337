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
// it. Whoever takes objects out of a page gives them to DeleteAfterUpdate.
//
// Main thread.

#include "gui/core/animation.h"
#include "gui/gui_types.h"

namespace Kovra
{
class MenuPage;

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

    /// What moves an object's pivot when its parent isn't as large as designed, along one axis.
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

    /// Tells the parent.
    void SetObjectId(u32 id);
    /// A random id, unless the object has one.
    void AssignUniqueId();

    // The tree. Children are drawn in their order.

    virtual GUIObject *GetParent() const { return mParent; }
    virtual u32 GetChildCount() const { return mChildren.GetCount(); }
    /// Null beyond the last.
    virtual GUIObject *GetChild(u32 index) const { return index < mChildren.GetCount() ? mChildren[index] : nullptr; }
    /// Without rows and templates that a class counts as well.
    Span<GUIObject *const> GetOwnChildren() const { return mChildren; }
    /// Takes the child over. False: it is still the caller's.
    virtual bool AddChild(GUIObject *child);
    /// The child is the caller's then. False when it isn't one.
    virtual bool RemoveChild(GUIObject *child);
    bool MoveChildTo(GUIObject *child, u32 index);
    /// For objects that keep something by a child's id.
    virtual void OnChildIdChanged(u32 /*oldId*/, u32 /*newId*/) {}

    /// Of any depth. Null for 0, which is no id.
    virtual GUIObject *FindChildById(u32 id) const;
    GUIObject *FindChildByNameHash(NameHash name, bool recursive) const;
    /// Null for what isn't on a page.
    MenuPage *GetRootPage() const;

    // Each frame

    /// The mask: states of the widgets above and of the page.
    virtual void Draw(u32 stateMask) = 0;
    /// Real time, in seconds: menus go on while the game is paused.
    virtual void Update(f32 seconds);
    /// Returns the input flags that it has used.
    virtual u32 ProcessInput(const GUIInput &) { return 0; }
    /// When its page opens.
    virtual void Initialise(bool restart);

    // Place

    virtual void Layout(const Rect &rect);
    /// Layout for a rectangle in pixels.
    void SetScreenRect(const Rect &rect);
    virtual void SetDesignRect(const Rect &rect) { mDesignRect = rect; }
    const Rect &GetRect() const { return mRect; }
    /// What it really covers, where that depends on its content.
    virtual Rect GetScreenRect() { return mRect; }
    /// Moves the children, in pixels.
    virtual Vector2 GetOrigin() const { return {}; }
    /// With all below it. Nothing below a hundredth of a pixel.
    void MoveBy(const Vector2 &distance);
    void MoveTo(const Vector2 &point) { MoveBy(point - mRect.mMin); }
    /// Grows the design rectangles around their children's. Old pages need it.
    void FitToChildren();
    virtual bool ContainsPoint(const Vector2 &point) const { return RectContains(mRect, point); }
    /// The widget at a point, the last drawn first.
    virtual GUIObject *FindChildAt(const Vector2 &point);
    /// Beyond which nothing below it is drawn. False when there is no limit.
    virtual bool GetClipRect(Rect &outRect) const;
    virtual void PropagateAlignFlags();
    virtual void PropagateAnchors();

    // Visibility. Conditions and a command decide; a hidden object is still drawn until its animation has ended.

    bool IsHidden() const { return mFlags & kHidden; }
    bool IsFullyHidden() const { return mFlags & kFullyHidden; }
    /// Without the animation.
    void SetHidden(bool hidden) { SetFlag(kHidden, hidden); }
    void AnimateVisibility(bool hide, bool immediate = false);
    /// Asks conditions and command. True when the visibility has changed.
    bool UpdateVisibility(bool animate);
    /// Asks the conditions alone, of all below it as well.
    void ReapplyVisibility();
    /// The same when a page opens: what is hidden is so at once.
    void RefreshVisibility();

    // Events

    /// Something has happened to the object: runs what data attaches to it.
    virtual void FireEvent(u32 event, bool recurse);
    /// For this object. True: handled.
    virtual bool HandleGUIEvent(const GUIEvent &) { return false; }
    /// For the object or one below it.
    virtual bool RouteGUIEvent(const GUIEvent &event);
    /// Ends typing into the object.
    virtual void EndEdit(bool /*accepted*/) {}
    /// Takes what the object's populate command prints, a null text when it fails. Null for objects that can't be
    /// filled. The object is GetPopulateTarget() then.
    virtual ConsoleSink GetPopulateCallback() const { return nullptr; }

    // How long it is busy with an event, in seconds, all below it included.

    /// With animations that apply to the event's state.
    virtual f32 GetEventDuration(u32 event) const;
    /// With animations that the event plays.
    f32 GetEventActionDuration(u32 event) const;
    f32 GetTransitionDuration(PageState state) const;

    // Records and copies

    /// Of a record's version, as object_types.cpp lists them. The parent is known, but has the child only afterwards.
    /// A class reads its base first, its own fields then, and its children where their place is. What can't be read
    /// fails the stream; the whole page is dropped then.
    virtual void Read(Stream &stream, u32 version);
    /// The newest version.
    virtual void Write(Stream &stream) const;
    /// Everything but name, id and tree.
    virtual void CopyFrom(const GUIObject &source);
    virtual void CopyPart(const GUIObject &source, Part part);

    void SetFlag(u32 flags, bool on) { mFlags = on ? mFlags | flags : mFlags & ~flags; }

    /// Null when there is none.
    const GUIProperty *FindProperty(GUIPropertyType type) const;
    /// Null when there are 255.
    GUIProperty *AddProperty(u32 stateMask, GUIPropertyType type);
    /// Makes them when there are none.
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
    f32 mSwipeFactor = 1;                   // moves so far with its page's swipe
    bool mFollowsSwipe = false;

protected:
    /// That their page opens or closes.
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

/// At the end of UpdateGUI. The object must be out of its parent. Null is fine.
void DeleteAfterUpdate(GUIObject *object);

/// Copies of all children of `source`, with ids of their own, become children of `parent`.
void CloneTree(const GUIObject &source, GUIObject &parent);

/// A copy with all below it. Without a name it takes the source's, made unique below its parent. Null when the parent
/// refuses it. Without a parent it is the caller's.
GUIObject *CloneObject(GUIObject *parent, const GUIObject &source, const char *name = nullptr);
}
