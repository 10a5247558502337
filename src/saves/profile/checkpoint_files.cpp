#include "saves/profile/checkpoint_files.h"

#include "core/console/print.h"
#include "core/containers/dynamic_array.h"
#include "platform/files/files.h"
#include "play/last_checkpoint.h"
#include "play/save_requests.h"
#include "resources/chunks/buffer_streams.h"
#include "saves/profile/cloud_file.h"
#include "saves/users/local_user.h"

namespace Kovra
{
static constexpr char kFile[] = "checkpoint4.cld"; // the program has one slot, and that is its number

static bool sIsUnsaved;

bool IsCheckpointUnsaved()
{
    return sIsUnsaved;
}

static void ReportFailure(bool isSaved)
{
    sIsUnsaved = !isSaved;
    if (!isSaved)
    {
        ConsolePrint(u"The checkpoint can't be written: it will be lost when you quit");
    }
}

/// The last checkpoint can be deleted even if the disk has no room for an empty one.
static void FinishForgetting(bool isSaved)
{
    char path[kLongestPath];
    ReportFailure(isSaved || !HasCloudFile(kFile) || (BuildUserPath(kFile, path, sizeof path) && DeleteFile(path)));
}

/// An empty one takes the place of the last, which nobody shall continue.
static void StoreCheckpoint()
{
    const auto finish = HasCheckpoint() ? ReportFailure : FinishForgetting;
    if (!SaveCloudFile(kFile, GetCheckpointBuffer().GetData(), finish))
    {
        finish(false);
    }
}

void RetryCheckpoint()
{
    if (sIsUnsaved && HasCheckpoint())
    {
        StoreCheckpoint();
    }
}

/// If the file is missing or damaged, there is no checkpoint.
static void LoadCheckpoint()
{
    WaitForSavedFiles();
    ReportSavedFiles(); // may delete the file
    FixedBufferStream &buffer = GetCheckpointBuffer();
    buffer.Reset(false);
    DynamicArray<u8> payload;
    if (ReadCloudFile(kFile, payload) && !buffer.Write(payload.begin(), payload.GetCount()))
    {
        ConsolePrint(u"Out of memory for the last checkpoint");
    }
}

void StartCheckpointFiles()
{
    sIsUnsaved = false;
    SetSaveRequestHandler(SaveRequest::StoreCheckpoint, StoreCheckpoint);
    SetSaveRequestHandler(SaveRequest::StoreCheckpointInFirstSlot, StoreCheckpoint);
    SetSaveRequestHandler(SaveRequest::LoadCheckpoint, LoadCheckpoint);
    SetSaveRequestHandler(SaveRequest::LoadCheckpointOfFirstSlot, LoadCheckpoint);
}
}
