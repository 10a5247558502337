#include "resources/files/data_id.h"

#include "resources/files/data_file.h"

namespace Kovra
{
u32 ReadDataId()
{
    u32 id = 0;
    const i32 file = OpenDataFile(kDataIdFile);
    const bool isRead = ReadDataFile(file, &id, sizeof id);
    CloseDataFile(file);
    return isRead && id != 0 ? id + kSavedStateVersion : 0;
}
}
