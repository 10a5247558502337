#include "data/data_set.h"

#include "platform/files/files.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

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

    Category &FindCategory(const char *name)
    {
        for (Category &category : mCategories)
        {
            if (category.mName == HashName(name))
            {
                return category;
            }
        }
        return mCategories.emplace_back(HashName(name));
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
    mContents->FindCategory(category).mBlueprints.push_back(copy);
}

void DataSet::AddBlueprintCurve(const char *category, const BlueprintCurveData &curve)
{
    mContents->FindCategory(category).mCurves.push_back(curve);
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
        if (!WriteWholeFile((std::string(folder) + '/' + file.mPath).c_str(), content.mData, content.mCount))
        {
            complain(file, "can't be written");
        }
    }
    return isSaved;
}

u32 DataSet::GetFileCount() const
{
    return static_cast<u32>(mContents->mFiles.size());
}

const char *DataSet::GetFilePath(u32 index) const
{
    return mContents->mFiles[index].mPath.c_str();
}
}
