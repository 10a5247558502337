#include "data/data_set.h"

#include "core/threads/task_system.h"

#include <cstdio>

int main(int argumentCount, char **arguments)
{
    if (argumentCount != 2)
    {
        std::fprintf(stderr, "databuild FOLDER: writes the game's data\n");
        return 2;
    }
    Kovra::DataSet data;
    Kovra::InitTaskSystem();
    Kovra::AddAllContents(data);
    Kovra::ShutdownTaskSystem();
    if (!data.Save(arguments[1]))
    {
        std::fprintf(stderr, "databuild: can't write into %s\n", arguments[1]);
        return 1;
    }
    return 0;
}
