# Compiler cache, linker and flags, for every target.

# Filling the cache takes a tenth of the time, so ./run doesn't install it. A folder that began without it stays so: other
# commands would build all of it again.
if(NOT DEFINED CCACHE)
  find_program(CCACHE ccache)
endif()
# With these settings a second work tree or a clean checkout finds everything compiled (see precompiled.cmake). The cache
# tells languages apart, because the compiler's messages have one, and ./test sets another than the developer's own.
if(CCACHE)
  set(CMAKE_CXX_COMPILER_LAUNCHER env -u LC_ALL -u LC_CTYPE -u LC_MESSAGES LANG=C.UTF-8
                                  CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1
                                  CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
endif()

add_link_options(-fuse-ld=mold)

add_compile_options(-Wall -Wextra -Wno-missing-field-initializers -Wnon-virtual-dtor
                    -ffp-contract=off  # devices must agree on the last bit
                    -fno-omit-frame-pointer -pthread)
if(NOT CMAKE_BUILD_TYPE STREQUAL Release)
  add_compile_options(-Werror)  # Players may have newer libraries than we do, whose warnings mustn't keep them out.
endif()
if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
  # Players have no build by g++: it only plays battles that must come to the same bytes as theirs. A plain char is
  # unsigned on phones' processors and signed on desktops', and with this the comparison finds what would depend on that.
  add_compile_options(-funsigned-char)
  # g++ 12 warns of overlaps in std::string that can't be, and of an `if` before the macros of the tests.
  add_compile_options(-Wno-restrict -Wno-dangling-else)
endif()

# "Quick" is for tests and the daily loop: little optimisation, line tables only. "Release" is what players run. Line
# tables would cost it a tenth of the time, and only crash reports need them; they don't change the machine code.
#
# The release build reads what strangers send, so it has the guards that Debian gives its own packages. Only the stack's is
# the lighter one, for functions with arrays of bytes: -fstack-protector-strong makes a battle's ticks 2 % slower.
set(CMAKE_CXX_FLAGS_QUICK "-O0 -g1 -D_GLIBCXX_ASSERTIONS")
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -fstack-protector -D_FORTIFY_SOURCE=2")
set(CMAKE_EXE_LINKER_FLAGS_RELEASE "-Wl,-z,relro,-z,now")
if(LINE_TABLES)
  string(APPEND CMAKE_CXX_FLAGS_RELEASE " -g1")
endif()
if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE Quick CACHE STRING "Quick or Release" FORCE)
endif()

if(SANITIZE)
  # The programs share each library's file. With copies of it in every program, the sanitizers' tables would fill 18 GB.
  set(BUILD_SHARED_LIBS ON)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all -fPIC)
  add_link_options(-fsanitize=address,undefined)
endif()
if(SANITIZE_THREADS)
  add_compile_options(-fsanitize=thread)
  add_link_options(-fsanitize=thread)
endif()

# Thin archives name their objects in place of copying them.
set(CMAKE_CXX_ARCHIVE_CREATE "<CMAKE_AR> qcsT <TARGET> <OBJECTS>")
set(CMAKE_CXX_ARCHIVE_APPEND "<CMAKE_AR> qsT <TARGET> <OBJECTS>")
set(CMAKE_CXX_ARCHIVE_FINISH "")
