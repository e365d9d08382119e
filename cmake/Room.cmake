# A room of the house: every source in the folder makes one library, which shows its users this
# folder and what it stands on, and nothing else.
#   velorin_room(session USES base)
function(velorin_room name)
    cmake_parse_arguments(ROOM "" "" "USES" ${ARGN})
    file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${CMAKE_CURRENT_SOURCE_DIR})
    target_link_libraries(${name} PUBLIC ${ROOM_USES})
    target_compile_definitions(${name} PRIVATE QT_NO_CAST_FROM_ASCII)
    target_precompile_headers(${name} PRIVATE ${PROJECT_SOURCE_DIR}/cmake/Precompiled.h)
endfunction()

# One test program per room, from every source in the folder.
function(velorin_tests name)
    cmake_parse_arguments(TEST "" "" "USES" ${ARGN})
    file(GLOB sources CONFIGURE_DEPENDS *.cpp *.h)
    add_executable(${name}-tests ${sources})
    target_link_libraries(${name}-tests PRIVATE ${TEST_USES} test-support)
    target_precompile_headers(${name}-tests PRIVATE ${PROJECT_SOURCE_DIR}/cmake/Precompiled.h)
    gtest_discover_tests(${name}-tests DISCOVERY_MODE PRE_TEST TEST_PREFIX ${name}.)
endfunction()
