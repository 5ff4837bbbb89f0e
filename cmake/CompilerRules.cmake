# Compiler settings that hold for every target.

find_program(QV_CCACHE ccache)
if(QV_CCACHE)
  # Compiled headers change only with the files that they were made from.
  set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_PCH_EXTSUM=1
      CCACHE_IGNOREOPTIONS=--param=ggc* ${QV_CCACHE})
endif()

find_program(QV_MOLD mold)
if(QV_MOLD)
  add_link_options(-fuse-ld=mold)
endif()

if(MSVC)
  add_compile_options(/W4 /WX /utf-8 /permissive-)
else()
  # Contracted multiply-adds would make the sign of an exact side test depend on the machine.
  # Members left out of a braced list keep their defaults: that is what the lists are short for.
  add_compile_options(-Wall -Wextra -Wno-missing-field-initializers -Werror -ffp-contract=off)
  if(CMAKE_UNITY_BUILD)
    # Takes every source for a header there.
    add_compile_options(-Wno-subobject-linkage)
  endif()
  if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND CMAKE_CXX_COMPILER_VERSION VERSION_LESS 13)
    # Reports joined std::strings as overlapping copies, which they are not.
    add_compile_options(-Wno-restrict)
    # Once everything is inlined, likewise of texts that could be longer than all memory, and of empty optional values
    # that it takes for uninitialised ones.
    add_compile_options("$<$<CONFIG:Release>:-Wno-stringop-overflow;-Wno-stringop-overread;-Wno-array-bounds>"
                        "$<$<CONFIG:Release>:-Wno-maybe-uninitialized;-Wno-free-nonheap-object>")
  endif()
endif()

if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
  # Looking for memory to use again takes up to a tenth of the compiler's time and saves less than that.
  add_compile_options(--param=ggc-min-expand=300)
endif()

if(QV_SANITIZE)
  # Three checks of each pointer take a quarter of the compiling and find nothing more: the address sanitizer stops at null
  # and behind the end of an object, too, and no record is read through a pointer into a file, where it could lie askew.
  add_compile_options(-fsanitize=address,undefined -fno-sanitize=null,object-size,alignment
                      -fno-sanitize-recover=undefined -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
endif()
if(QV_FUZZ)
  add_compile_options(-fsanitize=fuzzer-no-link,address,undefined -fno-omit-frame-pointer)
  add_link_options(-fsanitize=address,undefined)
endif()

# Qt's moc cannot parse the standard header <concepts>; this makes it believe that it has read it.
set(CMAKE_AUTOMOC_MOC_OPTIONS -D_GLIBCXX_CONCEPTS)
