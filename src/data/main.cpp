#include "data/data_set.h"

#include <cstdio>

int main(int argumentCount, char **arguments)
{
    if (argumentCount != 2)
    {
        std::fprintf(stderr, "databuild FOLDER: writes the game's data\n");
        return 2;
    }
    Kovra::DataSet data;
    Kovra::AddAllContents(data);
    return data.Save(arguments[1]) ? 0 : 1;
}
