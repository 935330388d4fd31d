# Flags for the module and its callers alike: the linker may keep either's copy of an inline function. The installed
# package asks for them again, as a caller may have another compiler.
#
# -Wno-invalid-offsetof: field tables take the offsets of members, which the compilers that build this define.
# -ffp-contract=off: exact predicates and "is finite" tests need plain IEEE doubles.
# -flifetime-dse=1: objects made by the archive start from a known fill pattern, which only GCC would drop.
set(MORFBASE_FLAGS
    $<$<COMPILE_LANGUAGE:CXX>:-Wno-invalid-offsetof> -ffp-contract=off $<$<CXX_COMPILER_ID:GNU>:-flifetime-dse=1>)

# GCC 14.2 turns tests of a single bit round, and makes such tests of comparisons with several numbers: functions that
# succeed would return ERR_FAILURE. Who compiles for another machine can't try it, and gets the flag in any case.
include(CheckSourceRuns)
function(morfbase_check_conditions)
  set(CMAKE_TRY_COMPILE_CONFIGURATION Release)  # the fault only shows in optimized code
  check_source_runs(CXX "
    __attribute__((noipa)) static int f(int err) { return (0x10000001ul >> err) & 1 ? err : 1; }
    int main() { return f(0); }" MORFBASE_CONDITIONS_HOLD)
endfunction()
if(NOT CMAKE_CROSSCOMPILING)
  morfbase_check_conditions()
endif()
if(NOT MORFBASE_CONDITIONS_HOLD)
  list(APPEND MORFBASE_FLAGS $<$<CXX_COMPILER_ID:GNU>:-fno-if-conversion>)
endif()
