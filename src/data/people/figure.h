#pragma once

// A figure is a list of parts: surfaces with paint and bones. This turns them into a mesh with weights and into one
// texture for all of them.

#include "data/people/body_plan.h"
#include "data/people/surface.h"

namespace Kovra
{
/// What a painter knows of a texel.
struct PaintSite
{
    Vector3 mPlace; // in the bind pose, so that noise runs over all seams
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

/// How a part hangs on its bones: on the nearest ones of the list. A high power makes narrow joints.
struct Skin
{
    std::vector<u32> mBones;
    f32 mPower = 7;
    bool mIsCoat = false; // hangs from the hips, then on the nearest panels
};

/// Parts that shine by themselves, in one colour.
constexpr u32 kGlowing = 1;
/// Bones are seen whole until a bullet breaks them.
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
    f32 mLining = 0;          // millimetres: a second layer so far inside
    bool mIsMirrored = false; // there is one on each side; this is the left
    bool mIsSmall = false;    // not seen from afar
    bool mIsThin = false;     // takes no light away
    u32 mGroup = 0;           // or one of the above
    u32 mVariants = ~0u;      // a bit for each of the figure's variants that has it
    bool mIsHat = false;      // that can be shot off
};

/// A figure with hats that can be shot off has three models: with its hat, without, and the hat alone.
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
    Vector3 mTangent; // the way of growing x in the texture
    Vector3 mBinormal;
    Vector2 mUv;
    BoneWeights mSkin;
};

struct FigureMesh
{
    std::vector<FigureVertex> mVertices;
    std::vector<std::vector<u32>> mGroups; // triangles; seen from outside their corners run counter-clockwise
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
    /// carriedAt: how high above the ground somebody has it, for things.
    explicit Figure(const BodyPlan &plan, f32 carriedAt = 0) : mPlan(plan), mCarriedAt(carriedAt) {}

    FigurePart &Add(FigurePart part);

    /// Finds each part's place in the texture. Call it once, before all below.
    void Pack(u32 textureSide);
    /// A detail of 1 is the finest; 0.36 serves from afar. All variants share the texture.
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

/// Shared by all parts that hang on the nearest of some bones.
BoneWeights FindWeights(const BodyPlan &plan, const Skin &skin, const Vector3 &place);
}
