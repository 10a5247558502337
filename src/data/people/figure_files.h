#pragma once

// Writes figures in the game's format: a model with its levels of detail, a texture and materials.

#include "core/streams/memory_stream.h"
#include "data/people/figure.h"
#include "render/materials/material.h"
#include "render/models/model_resource.h"

#include <set>
#include <string>

namespace Kovra
{
/// Owns the data that a MeshDesc refers to.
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
    std::string mMaterial; // shared by all variants; variant 0 writes the texture. Empty: the model's name
    u32 mVariant = 0;
    Hats mHats = Hats::On;
    Vector3 mOrigin;                 // the point of the figure that becomes the model's origin
    const Figure *mFigure = nullptr; // packed
    bool mIsPerson = true;           // if false, a thing with one bone
    bool mHasHoles = false;
    Vector3 mGlow;                     // of the group kGlowing
    f32 mLevelDistances[2] = {8, 20};  // metres beyond which there are fewer triangles
    std::vector<ModelBone> mMoreBones; // of a thing: for attachments and moving parts
    std::vector<ModelLocatorDesc> mLocators;
    std::vector<ModelSound> mSounds;
};

/// Collects the materials and lookup rows of everything written into a file, and writes them together at the end.
class FigureWriter
{
public:
    explicit FigureWriter(MemoryStream &file) : mFile(file) {}

    /// For other data that belongs to the figures.
    Stream &GetFile() const { return mFile; }

    void Write(const FigureFile &figure);
    /// Adds a material of this name with these textures. physicalClass: sets the sound and look of hits.
    void AddTextures(const std::string &name, FigureTexture texture, bool hasHoles = false, NameHash physicalClass = 0);
    /// Adds the material "name_glow", which glows in this colour. Black: none.
    void AddGlow(const std::string &name, const Vector3 &colour);
    /// Appends what another writer has written into its own stream, and empties that writer.
    void Append(FigureWriter &other);
    void WriteMaterials();
    /// Writes the pictures into a file of their own, which is loaded once for all levels.
    void WritePictures(Stream &file);

    std::set<std::string> mClips; // names of the clips in the file

private:
    void WriteTextures(const FigureFile &figure);

    MemoryStream &mFile;
    MemoryStream mPictures;
    std::vector<MaterialRecord> mMaterials; // of the file so far
};
}
