#include "platform/files/current_folder.h"

#include <unistd.h>

namespace Kovra
{
bool SetCurrentFolder(const char *path)
{
    return chdir(path) == 0;
}
}
