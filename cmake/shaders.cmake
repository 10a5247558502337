# Compiles the shaders folder. Each folder in it belongs to a subsystem: shaders/render/*.hlsl gives the header
# shaders/render.h for all of src/render, and a shader that changes is compiled again without its users.

find_package(SPIRV-Tools-opt REQUIRED)
find_package(glslang REQUIRED)

add_library(hlsl INTERFACE)
target_compile_definitions(hlsl INTERFACE ENABLE_HLSL)
target_link_libraries(hlsl INTERFACE glslang::glslang glslang::SPIRV glslang::HLSL
    glslang::glslang-default-resource-limits)

add_executable(shader_compiler tools/shader_compiler/main.cpp src/platform/graphics/shader_compiler.cpp
    src/platform/graphics/shader_tables.cpp src/core/memory/aligned.cpp)
target_link_libraries(shader_compiler PRIVATE hlsl)

set(SHADER_OUTPUT ${CMAKE_BINARY_DIR}/generated/shaders)
# It has to be there from the start: ccache names missing folders differently, and a new build would share nothing.
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/generated)
include_directories(${CMAKE_BINARY_DIR}/generated)

add_library(shaders STATIC)
set_target_properties(shaders PROPERTIES LINKER_LANGUAGE CXX)

file(GLOB SHADER_FOLDERS CONFIGURE_DEPENDS LIST_DIRECTORIES true RELATIVE ${CMAKE_SOURCE_DIR}/shaders shaders/*)
foreach(FOLDER ${SHADER_FOLDERS})
    file(GLOB_RECURSE SOURCES CONFIGURE_DEPENDS shaders/${FOLDER}/*.hlsl)
    if(SOURCES)
        set(HEADER ${SHADER_OUTPUT}/${FOLDER}.h)
        add_custom_command(OUTPUT ${HEADER}
            COMMAND shader_compiler header ${HEADER} ${SOURCES}
            DEPENDS shader_compiler ${SOURCES}
            COMMENT "Listing the shaders of ${FOLDER}")
        add_custom_target(shader_header_${FOLDER} DEPENDS ${HEADER})
        target_sources(shaders PRIVATE ${HEADER}) # so that whoever links the shaders finds it
        foreach(SOURCE ${SOURCES})
            file(RELATIVE_PATH NAME ${CMAKE_SOURCE_DIR}/shaders ${SOURCE})
            string(REPLACE "/" "_" NAME ${NAME})
            set(CODE ${SHADER_OUTPUT}/${NAME}.cpp)
            add_custom_command(OUTPUT ${CODE}
                COMMAND shader_compiler code ${CODE} ${CODE}.d ${SOURCE} ${CMAKE_SOURCE_DIR}/shaders
                DEPENDS shader_compiler ${SOURCE}
                DEPFILE ${CODE}.d
                COMMENT "Compiling ${NAME}")
            target_sources(shaders PRIVATE ${CODE})
        endforeach()
    endif()
endforeach()
