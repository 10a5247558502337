#pragma once

// Writes figures as the game reads them: a model with its levels of detail, a texture, materials.

#include "core/streams/memory_stream.h"
#include "data/people/figure.h"
#include "render/materials/material.h"
#include "render/models/model_resource.h"

#include <string>

namespace Kovra
{
/// Owns what a MeshDesc refers to.
struct PackedMesh
{
    std::vector<MeshVertex> mVertices;
    std::vector<u16> mIndices;
    std::vector<MeshGroup> mGroups;

    MeshDesc Get() const { return {mVertices, mIndices, mGroups}; }
};

struct FigureFile
{
    std::string mName;     // of the model
    std::string mMaterial; // shared by all variants; the first of them brings the texture. Empty: called like the model
    u32 mVariant = 0;
    Hats mHats = Hats::On;
    Vector3 mOrigin;                 // what of the figure becomes the model's origin
    const Figure *mFigure = nullptr; // packed
    bool mIsPerson = true;           // else a thing on one bone
    bool mHasHoles = false;
    Vector3 mGlow;                     // of the group kGlowing
    f32 mLevelDistances[2] = {8, 20};  // metres from which there are fewer triangles
    std::vector<ModelBone> mMoreBones; // of a thing: for what hangs on it, and for parts that move
    std::vector<ModelLocatorDesc> mLocators;
    std::vector<ModelSound> mSounds;
};

/// The materials and lookup rows of everything that is written into a file go into it together, at the end.
class FigureWriter
{
public:
    explicit FigureWriter(MemoryStream &file) : mFile(file) {}

    /// For what goes with figures.
    Stream &GetFile() const { return mFile; }

    void Write(const FigureFile &figure);
    /// A material of this name with these textures. physicalClass: what hits sound and look like.
    void AddTextures(const std::string &name, FigureTexture texture, bool hasHoles = false, NameHash physicalClass = 0);
    /// The material "name_glow": it shines by itself in this colour. Black: there is none.
    void AddGlow(const std::string &name, const Vector3 &colour);
    /// What another one has written, into a stream of its own. It stays empty.
    void Append(FigureWriter &other);
    void WriteMaterials();
    /// Their pictures have a file of their own, since they are loaded once for all levels.
    void WritePictures(Stream &file);

private:
    void WriteTextures(const FigureFile &figure);

    MemoryStream &mFile;
    MemoryStream mPictures;
    std::vector<MaterialRecord> mMaterials; // of the file so far
};
}
