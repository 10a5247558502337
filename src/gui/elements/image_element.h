#pragma once

#include "gui/elements/gui_element.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
/// A picture: a texture or a part of it, or one tile of many in a texture. Without both it is an area of its colour.
class ImageElement : public GUIElement
{
public:
    ImageElement() : ImageElement(GUIType::Image) {}

    void DrawContent(u32 drawMask, const Rect &rect) override;
    ConsoleSink GetPopulateCallback() const override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    /// Sets the texture: a file in "\GUI\", unless the path is a full one. Null and "" remove it.
    void SetImageTexture(const char *path, bool isFullPath = false);

    i32 mTexture = kNoTexture;
    NameHash mTile = 0; // drawn instead of the texture
    Rect mTextureRect;  // what is shown, in fractions of the texture or of the tile
    f32 mAngle = 0;     // about the middle, in radians
    // ARGB: top left, top right, bottom left, bottom right. They replace the object's colour if it has kCornerColours.
    u32 mCornerColours[4] = {~0u, ~0u, ~0u, ~0u};
    bool mIsRenderTarget = false; // only stored: what is drawn at run time needs no file

protected:
    explicit ImageElement(GUIType type);
};

/// Returns null for objects of other types.
inline ImageElement *AsImage(GUIObject *object)
{
    return object && object->GetGUIObjectType() == GUIType::Image ? static_cast<ImageElement *>(object) : nullptr;
}
inline const ImageElement *AsImage(const GUIObject &object)
{
    return object.GetGUIObjectType() == GUIType::Image ? static_cast<const ImageElement *>(&object) : nullptr;
}

/// Creates an image with a default name and a texture in "\GUI\". Returns null if the parent refuses it.
ImageElement *CreateImageElement(GUIObject &parent, const Rect &place, const char *texture,
                                 const Vector4 *colour = nullptr);
}
