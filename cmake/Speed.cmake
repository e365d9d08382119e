# What keeps building short: a compiler cache that work trees share, a fast linker, and headers that
# are compiled once.

find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_INODECACHE=1 # or each call reads the precompiled headers anew, 150 MB
        CCACHE_DEPEND=1 # or a file that is edited while it compiles spoils the cache
        CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
    if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
        add_compile_options(-fpch-preprocess)
    else()
        add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
    endif()
endif()

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()

# No library waits for another one to be finished.
set(CMAKE_OPTIMIZE_DEPENDENCIES ON)
set(CMAKE_AUTOGEN_ORIGIN_DEPENDS OFF)

set(CoreHeaders <QByteArray> <QHash> <QList> <QObject> <QString> <QStringList>
    <algorithm> <array> <cmath> <functional> <map> <memory> <optional> <unordered_map> <vector>)
set(WindowHeaders <QApplication> <QBoxLayout> <QLabel> <QMenu> <QMouseEvent> <QPainter> <QPointer>
    <QTabWidget> <QTimer> <QWidget>)

# Headers that other targets reuse. None of them is ours: their paths would keep work trees from
# sharing the cache.
function(velorin_precompiled name)
    cmake_parse_arguments(SET "" "" "HEADERS;USES" ${ARGN})
    file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
    add_library(${name} OBJECT ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
    set_target_properties(${name} PROPERTIES AUTOMOC OFF)
    target_link_libraries(${name} PRIVATE ${SET_USES})
    target_precompile_headers(${name} PRIVATE ${SET_HEADERS})
endfunction()
