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
    return data.Save(arguments[1]) ? 0 : 1;
}
