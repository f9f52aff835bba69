// Writes the tests' geodatabase:  write_survey <file> <number of trees>
//
// QML tests get it from this program. Their runner cannot link the map's library, which would claim
// the process's one task scheduler before the plugin does.

#include "testing/gdb/survey.h"

int main(int argc, char** argv) {
    if (argc != 3)
        return 2;
    Testing::write_survey(argv[1], std::stoi(argv[2]));
}
