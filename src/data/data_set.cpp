#include "data/data_set.h"

#include "core/cipher/byte_hash.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/files/data_id.h"

#include <cstdio>
#include <deque>
#include <memory>
#include <string>
#include <vector>

namespace Kovra
{
struct DataSet::Contents
{
    struct StoredFile
    {
        std::string mPath;
        std::unique_ptr<ChunkFileWriter> mChunks; // null: mPlain holds the content
        std::vector<u8> mPlain;
    };

    struct Category
    {
        NameHash mName;
        std::vector<BlueprintData> mBlueprints;
        std::vector<BlueprintCurveData> mCurves;
    };

    std::deque<StoredFile> mFiles; // in the order of their first use; they never move
    std::vector<Category> mCategories;
    std::deque<std::vector<BlueprintAttributeData>> mAttributes;

    StoredFile &FindFile(const char *path)
    {
        for (StoredFile &file : mFiles)
        {
            if (HashName(file.mPath.c_str()) == HashName(path))
            {
                return file;
            }
        }
        return mFiles.emplace_back(path);
    }

    Category &FindCategory(NameHash name)
    {
        for (Category &category : mCategories)
        {
            if (category.mName == name)
            {
                return category;
            }
        }
        return mCategories.emplace_back(name);
    }
};

DataSet::DataSet() : mContents(new Contents) {}

DataSet::~DataSet()
{
    delete mContents;
}

ChunkFileWriter &DataSet::File(const char *path)
{
    Contents::StoredFile &file = mContents->FindFile(path);
    if (!file.mChunks)
    {
        file.mChunks = std::make_unique<ChunkFileWriter>();
    }
    return *file.mChunks;
}

void DataSet::SetPlainFile(const char *path, Span<const u8> content)
{
    mContents->FindFile(path).mPlain.assign(content.begin(), content.end());
}

void DataSet::AddBlueprint(const char *category, const BlueprintData &blueprint)
{
    const auto &attributes =
        mContents->mAttributes.emplace_back(blueprint.mAttributes.begin(), blueprint.mAttributes.end());
    BlueprintData copy = blueprint;
    copy.mAttributes = {attributes.data(), static_cast<u32>(attributes.size())};
    mContents->FindCategory(HashName(category)).mBlueprints.push_back(copy);
}

void DataSet::AddBlueprintCurve(const char *category, const BlueprintCurveData &curve)
{
    mContents->FindCategory(HashName(category)).mCurves.push_back(curve);
}

void DataSet::Append(DataSet &&other)
{
    constexpr u32 kFileHeader = 8; // that each writer begins with
    for (const Contents::StoredFile &from : other.mContents->mFiles)
    {
        if (!from.mChunks)
        {
            SetPlainFile(from.mPath.c_str(), {from.mPlain.data(), static_cast<u32>(from.mPlain.size())});
            continue;
        }
        ChunkFileWriter &file = File(from.mPath.c_str());
        const Span<const u8> chunks = from.mChunks->GetData();
        file.Write(chunks.mCount - kFileHeader, chunks.mData + kFileHeader);
        if (from.mChunks->HasFailed())
        {
            file.Fail(from.mChunks->GetFailure());
        }
    }
    for (const Contents::Category &from : other.mContents->mCategories)
    {
        Contents::Category &category = mContents->FindCategory(from.mName);
        category.mBlueprints.insert(category.mBlueprints.end(), from.mBlueprints.begin(), from.mBlueprints.end());
        category.mCurves.insert(category.mCurves.end(), from.mCurves.begin(), from.mCurves.end());
    }
    for (auto &attributes : other.mContents->mAttributes)
    {
        mContents->mAttributes.push_back(std::move(attributes)); // blueprints still point into it
    }
    other.mContents->mAttributes.clear();
}

bool DataSet::Save(const char *folder)
{
    std::vector<BlueprintCategoryData> categories;
    for (const Contents::Category &category : mContents->mCategories)
    {
        categories.push_back({category.mName,
                              {category.mBlueprints.data(), static_cast<u32>(category.mBlueprints.size())},
                              {category.mCurves.data(), static_cast<u32>(category.mCurves.size())}});
    }
    if (!categories.empty())
    {
        WriteBlueprintsChunk(File(Names::kCommonFile), {categories.data(), static_cast<u32>(categories.size())});
    }
    bool isSaved = true;
    u32 id = 0;
    const auto complain = [&](const Contents::StoredFile &file, const char *reason)
    {
        std::fprintf(stderr, "databuild: %s: %s\n", file.mPath.c_str(), reason);
        isSaved = false;
    };
    for (Contents::StoredFile &file : mContents->mFiles)
    {
        if (file.mChunks && file.mChunks->HasFailed())
        {
            complain(file, file.mChunks->GetFailure());
            continue;
        }
        const Span<const u8> content = file.mChunks
                                           ? file.mChunks->Finish()
                                           : Span<const u8>(file.mPlain.data(), static_cast<u32>(file.mPlain.size()));
        const auto mix = [&id](u32 hash) { id = (id ^ hash) * 0x01000193; };
        mix(HashName(file.mPath.c_str()));
        mix(HashBytes31(content.mData, content.mCount));
        if (!WriteWholeFile((std::string(folder) + '/' + file.mPath).c_str(), content.mData, content.mCount))
        {
            complain(file, "can't be written");
        }
    }
    const std::string idPath = std::string(folder) + '/' + kDataIdFile;
    return WriteWholeFile(idPath.c_str(), &id, sizeof id) && isSaved;
}
}
