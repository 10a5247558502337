#include "data/data_set.h"

#include "core/cipher/byte_hash.h"
#include "core/streams/primitives.h"
#include "platform/files/files.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/files/data_id.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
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

    std::deque<StoredFile> mFiles; // in the order of their first use; elements never move
    std::vector<Category> mCategories;
    std::deque<std::vector<BlueprintAttributeData>> mAttributes;
    std::deque<std::vector<char>> mTexts; // texts of blueprints and failures that another process has sent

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

void DataSet::AddBlueprint(DataName category, const BlueprintData &blueprint)
{
    const auto &attributes =
        mContents->mAttributes.emplace_back(blueprint.mAttributes.begin(), blueprint.mAttributes.end());
    BlueprintData copy = blueprint;
    copy.mAttributes = attributes;
    mContents->FindCategory(category.mHash).mBlueprints.push_back(copy);
}

void DataSet::AddBlueprintCurve(DataName category, const BlueprintCurveData &curve)
{
    mContents->FindCategory(category.mHash).mCurves.push_back(curve);
}

void DataSet::Append(DataSet &&other)
{
    constexpr u32 kFileHeader = 8; // each writer begins with this header
    for (const Contents::StoredFile &from : other.mContents->mFiles)
    {
        if (!from.mChunks)
        {
            SetPlainFile(from.mPath.c_str(), from.mPlain);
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
        mContents->mAttributes.push_back(std::move(attributes)); // blueprints still point into them
    }
    other.mContents->mAttributes.clear();
    for (auto &text : other.mContents->mTexts)
    {
        mContents->mTexts.push_back(std::move(text)); // blueprints and failures point into them, too
    }
    other.mContents->mTexts.clear();
}

static void WriteText(Stream &stream, const char *text)
{
    const auto size = static_cast<u32>(std::strlen(text)) + 1;
    WriteStreamU32(stream, size);
    stream.Write(size, text);
}

void DataSet::Write(Stream &stream) const
{
    WriteStreamU32(stream, static_cast<u32>(mContents->mFiles.size()));
    for (const Contents::StoredFile &file : mContents->mFiles)
    {
        const char *failure = file.mChunks ? file.mChunks->GetFailure() : nullptr;
        const Span<const u8> content = file.mChunks
                                           ? file.mChunks->GetData()
                                           : Span<const u8>(file.mPlain.data(), static_cast<u32>(file.mPlain.size()));
        WriteText(stream, file.mPath.c_str());
        WriteText(stream, failure ? failure : "");
        WriteStreamU32(stream, file.mChunks != nullptr);
        WriteStreamU32(stream, content.mCount);
        stream.Write(content.mCount, content.mData);
    }
    WriteStreamU32(stream, static_cast<u32>(mContents->mCategories.size()));
    for (const Contents::Category &category : mContents->mCategories)
    {
        if (!category.mCurves.empty())
        {
            stream.Fail("a curve can't go to another process");
        }
        WriteStreamU32(stream, category.mName);
        WriteStreamU32(stream, static_cast<u32>(category.mBlueprints.size()));
        for (const BlueprintData &blueprint : category.mBlueprints)
        {
            WriteStreamU32(stream, blueprint.mName);
            WriteStreamU32(stream, blueprint.mParent);
            WriteStreamU32(stream, blueprint.mAttributes.mCount);
            for (const BlueprintAttributeData &attribute : blueprint.mAttributes)
            {
                stream.Write(sizeof attribute, &attribute);
                if (attribute.mValue.mKind == AttributeKind::String)
                {
                    WriteText(stream, attribute.mValue.mText);
                }
            }
        }
    }
}

bool DataSet::Read(Stream &stream)
{
    const auto readText = [&]
    {
        std::vector<char> &text = mContents->mTexts.emplace_back(ReadStreamCount(stream, 1) + 1);
        ReadStreamBytes(stream, static_cast<u32>(text.size()) - 1, text.data());
        return static_cast<const char *>(text.data());
    };
    for (u32 files = ReadStreamCount(stream, 1); files > 0; --files)
    {
        const char *path = readText(), *failure = readText();
        const bool hasChunks = ReadStreamU32(stream) != 0;
        std::vector<u8> content(ReadStreamCount(stream, 1));
        ReadStreamBytes(stream, static_cast<u32>(content.size()), content.data());
        if (!hasChunks)
        {
            SetPlainFile(path, content);
            continue;
        }
        ChunkFileWriter &file = File(path);
        file.Clear();
        file.Write(static_cast<u32>(content.size()), content.data());
        if (*failure)
        {
            file.Fail(failure);
        }
    }
    for (u32 categories = ReadStreamCount(stream, 1); categories > 0; --categories)
    {
        Contents::Category &category = mContents->FindCategory(ReadStreamU32(stream));
        for (u32 blueprints = ReadStreamCount(stream, 1); blueprints > 0; --blueprints)
        {
            BlueprintData blueprint = {ReadStreamU32(stream), ReadStreamU32(stream)};
            auto &attributes =
                mContents->mAttributes.emplace_back(ReadStreamCount(stream, sizeof(BlueprintAttributeData)));
            for (BlueprintAttributeData &attribute : attributes)
            {
                ReadStreamBytes(stream, sizeof attribute, &attribute);
                if (attribute.mValue.mKind == AttributeKind::String)
                {
                    attribute.mValue.mText = readText();
                }
            }
            blueprint.mAttributes = attributes;
            category.mBlueprints.push_back(blueprint);
        }
    }
    return !stream.HasFailed();
}

/// Returns false if two blueprints share a name. The game would reject the second one and all after it.
static bool HasNamesOnlyOnce(const BlueprintCategoryData &category)
{
    std::vector<NameHash> names;
    for (const BlueprintData &blueprint : category.mBlueprints)
    {
        names.push_back(blueprint.mName);
    }
    std::ranges::sort(names);
    const auto twice = std::ranges::adjacent_find(names);
    if (twice != names.end())
    {
        std::fprintf(stderr, "databuild: two blueprints %08X in category %08X\n", *twice, category.mName);
    }
    return twice == names.end();
}

/// Returns false for files that are only shown or heard.
static bool CanChangeSavedStates(const std::string &path)
{
    constexpr const char *kFolders[] = {"Films", "Fonts", "GUIMenu", "Sounds", "Text"};
    return std::ranges::none_of(kFolders, [&path](const char *folder) { return path.starts_with(folder); });
}

bool DataSet::Save(const char *folder)
{
    bool isSaved = true;
    std::vector<BlueprintCategoryData> categories;
    for (const Contents::Category &category : mContents->mCategories)
    {
        categories.push_back({category.mName, category.mBlueprints, category.mCurves});
        isSaved = HasNamesOnlyOnce(categories.back()) && isSaved;
    }
    if (!categories.empty())
    {
        WriteBlueprintsChunk(File(Names::kCommonFile), categories);
    }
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
        if (CanChangeSavedStates(file.mPath))
        {
            mix(HashName(file.mPath.c_str()));
            mix(HashBytes31(content.mData, content.mCount));
        }
        if (!WriteWholeFile((std::string(folder) + '/' + file.mPath).c_str(), content.mData, content.mCount))
        {
            complain(file, "can't be written");
        }
    }
    const std::string idPath = std::string(folder) + '/' + kDataIdFile;
    return WriteWholeFile(idPath.c_str(), &id, sizeof id) && isSaved;
}
}
