// Writes the tests' geodatabase:  write_survey <file> <number of trees>
// Or a GeoPackage by its SQL:     write_survey <file>.gpkg <script>
//
// QML tests get them from this program. Their runner cannot link the map's library, which would
// claim the process's one task scheduler before the plugin does.

#include "testing/gdb/geopackage.h"
#include "testing/gdb/survey.h"

int main(int argc, char** argv) {
    if (argc != 3)
        return 2;
    const std::string path = argv[1];
    if (path.ends_with(".gpkg"))
        Testing::write_geopackage(path, argv[2]);
    else
        Testing::write_survey(path, std::stoi(argv[2]));
}
