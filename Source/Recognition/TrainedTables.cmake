# Builds every table under data/, and the word lists, into the library, as they stand: an assembler file takes them in
# and lists them by name. No compiler cache stands before the assembler, so a changed table is always seen.
enable_language(ASM)
file(GLOB tables CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/data/recognition/*.weights
                                   ${PROJECT_SOURCE_DIR}/data/ocr/*.txt)
set(values "    .section .rodata\n")
set(list "    .section .data.rel.ro,\"aw\"\n    .balign 8\n    .global vx_trained_tables\nvx_trained_tables:\n")
set(number 0)
list(APPEND tables ${word_lists})
foreach(table ${tables})
    get_filename_component(name ${table} NAME_WE)
    string(APPEND values "    .balign 16\n.Lbegin${number}:\n    .incbin \"${table}\"\n.Lend${number}:\n"
                         ".Lname${number}:\n    .asciz \"${name}\"\n")
    string(APPEND list "    .quad .Lname${number}, .Lbegin${number}, .Lend${number}\n")
    math(EXPR number "${number} + 1")
endforeach()
set(assembler_file ${CMAKE_CURRENT_BINARY_DIR}/TrainedTables.s)
file(CONFIGURE OUTPUT ${assembler_file} @ONLY
     CONTENT "${values}${list}    .quad 0, 0, 0\n    .section .note.GNU-stack,\"\",%progbits\n")
target_sources(vx_recognition PRIVATE ${assembler_file})
set_source_files_properties(${assembler_file} PROPERTIES OBJECT_DEPENDS "${tables}")
