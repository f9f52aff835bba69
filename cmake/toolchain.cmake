# Compiler and linker settings of every target.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)

# Several plugins hold a copy of the same static library; none may see another's.
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)

include_directories(${CMAKE_SOURCE_DIR})

add_compile_options(
    -fPIC # programs too, so that they can share the libraries' precompiled header
    -Wall -Wextra -Werror
    -ffp-contract=off # exact predicates and error bounds count on every rounding
    -fno-math-errno
    -ffile-prefix-map=${CMAKE_SOURCE_DIR}=.)
if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    # g++ 12 sees overlaps in plain std::string concatenation (its bug 105329), and takes the
    # sources of a unity build for headers.
    add_compile_options(-Wno-restrict -Wno-subobject-linkage)
endif()

# With these settings a compilation is found again from any clone or worktree.
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_PCH_EXTSUM=1 CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime ${CCACHE})
endif()

find_program(LLD ld.lld) # links in a tenth of the time that the standard linker takes
if(LLD)
    add_link_options(-fuse-ld=lld)
endif()
add_link_options(LINKER:--as-needed)

if(SANITIZE)
    add_compile_options(-fsanitize=${SANITIZE} -fno-omit-frame-pointer -fno-sanitize-recover=undefined)
    add_link_options(-fsanitize=${SANITIZE})
    if(CMAKE_CXX_COMPILER_ID STREQUAL "GNU") # instrumented code defeats its flow analysis
        add_compile_options(-Wno-maybe-uninitialized)
    endif()
endif()

find_package(Threads REQUIRED)
find_package(PkgConfig REQUIRED)
