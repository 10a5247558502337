#pragma once

// A figure is a list of parts: surfaces with paint and bones. This code turns them into a skinned mesh and a single
// texture.

#include "data/people/body_plan.h"
#include "data/people/surface.h"

namespace Kovra
{
/// Data about a texel for its painter.
struct PaintSite
{
    Vector3 mPlace; // in the bind pose, so that noise continues across seams
    Vector3 mNormal;
    f32 u, v;
    f32 mAcross, mAlong; // metres from u = 0 and v = 0
    f32 mGirth, mLength; // metres, of the whole surface
    f32 mOpenness;       // 0 in a deep corner, 1 in the open
    f32 mHeight;         // above the ground, for mud
};

struct Paint
{
    Vector3 mColour;   // linear
    f32 mHeight = 0;   // millimetres
    f32 mGloss = 0.1f; // 0 to 1
    f32 mAlpha = 1;
};

using Painter = std::function<Paint(const PaintSite &)>;

constexpr u32 kMaxBonesOfVertex = 4;

struct BoneWeights
{
    u32 mBones[kMaxBonesOfVertex] = {};
    f32 mWeights[kMaxBonesOfVertex] = {1};
};

/// How a part is skinned: to the nearest bones of the list. A high power makes narrow joints.
struct Skin
{
    std::vector<u32> mBones;
    f32 mPower = 7;
    bool mIsCoat = false; // hangs from the hips, and further down from the nearest panels
};

/// Group of parts that glow in one colour.
constexpr u32 kGlowing = 1;
/// Groups of bones: shown whole until a bullet breaks them.
constexpr u32 kUnbroken = 2, kBroken = 3;
constexpr i32 kUnbrokenSlot = 16, kBrokenSlot = 1; // of ModelInstance::SetGroupShown

struct FigurePart
{
    Surface mSurface;
    u32 mSegments = 8;
    u32 mRows = 4;
    Skin mSkin;
    Painter mPaint;
    f32 mTexelScale = 1;
    f32 mLining = 0;          // millimetres: adds a second layer this far inside
    bool mIsMirrored = false; // added on both sides; this is the left one
    bool mIsSmall = false;    // hidden from afar
    bool mIsThin = false;     // doesn't shade other parts
    u32 mGroup = 0;           // or one of the above
    u32 mVariants = ~0u;      // one bit for each variant that has it
    bool mIsHat = false;      // can be shot off
};

/// A figure with removable hats has three models: with its hat, without it, and the hat alone.
enum class Hats
{
    On,
    Off,
    Alone,
};

struct FigureVertex
{
    Vector3 mPlace;
    Vector3 mNormal;
    Vector3 mTangent; // direction of increasing x in the texture
    Vector3 mBinormal;
    Vector2 mUv;
    BoneWeights mSkin;
};

struct FigureMesh
{
    std::vector<FigureVertex> mVertices;
    std::vector<std::vector<u32>> mGroups; // triangles; counter-clockwise when seen from outside
};

struct FigureTexture
{
    u32 mSide = 0;
    std::vector<Vector4> mColours; // linear; w: alpha
    std::vector<Vector3> mNormals; // x and y along the texture
    std::vector<f32> mGloss;
};

class Figure
{
public:
    /// carriedAt: for things, the height above the ground at which they are carried.
    explicit Figure(const BodyPlan &plan, f32 carriedAt = 0) : mPlan(plan), mCarriedAt(carriedAt) {}

    FigurePart &Add(FigurePart part);

    /// Assigns each part its place in the texture. Call it once, before the functions below.
    void Pack(u32 textureSide);
    /// detail: 1 is the finest; 0.36 is for distant views. All variants share the texture.
    FigureMesh MakeMesh(f32 detail, u32 variant = 0, Hats hats = Hats::On) const;
    FigureTexture PaintTexture() const;

    const BodyPlan &GetPlan() const { return mPlan; }
    const std::vector<FigurePart> &GetParts() const { return mParts; }

private:
    struct TextureRect
    {
        u32 mX = 0, mY = 0, mWidth = 0, mHeight = 0;
    };

    bool TryPack(f32 texelsPerMetre);
    void AddPart(FigureMesh &mesh, const FigurePart &part, const TextureRect &rect, f32 detail) const;
    void PaintPart(FigureTexture &texture, std::vector<f32> &heights, const FigurePart &part, const TextureRect &rect,
                   const class LightGrid &light) const;

    const BodyPlan &mPlan;
    f32 mCarriedAt;
    std::vector<FigurePart> mParts;
    std::vector<TextureRect> mRects;
    u32 mTextureSide = 0;
    f32 mTexelsPerMetre = 0;
};

/// Returns the weights for a place, shared by all parts that are skinned to the nearest bones.
BoneWeights FindWeights(const BodyPlan &plan, const Skin &skin, const Vector3 &place);
}
