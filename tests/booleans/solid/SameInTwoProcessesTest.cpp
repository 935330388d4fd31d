#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>

#include "basalt/objects/Archive.h"
#include "basalt/system/FileNames.h"
#include "booleans/solid/SampleTextSolids.h"

namespace {

char const* const SOLIDS[] = {
    "difference union box 0 0 0 4 4 2 box 2 2 1 6 6 3 cylinder 2 2 -1 0 0 1 1 0 0 0.8 6",
    "union torus 0 0 0 0 0 1 1 0 0 3 1 sphere 3 0 0 0 0 1 1 0 0 1.5",
    "intersection cone 0 0 0 0 0 1 1 0 0 2 0 4 box -1 -1 -1 3 3 3",
};

void storeSolids(std::string const& path) {
  std::ofstream file(path, std::ios::binary);
  for (char const* const text : SOLIDS) {
    TaggedSolid const solid = makeSolid(text);
    std::vector<uint8_t> bytes;
    if (!solid.m_geom || storeObject(solid.m_geom.get(), Geometry::s_GetARunTimeClass(), &bytes)) std::exit(1);
    file.write(reinterpret_cast<char const*>(bytes.data()), bytes.size());
  }
  file.close();
  std::exit(file ? 0 : 1);
}

// Nothing may depend on where objects happen to lie in memory, which is another place in each process.
TEST(SameInTwoProcessesTest, SolidsGetTheSameTagsAndBytes) {
  // Starts this program anew, up to the call of storeSolids, instead of forking it. The name of the file goes along.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  AString const newPath = FileUtil::GenerateNameForNewTempFile(AutoName::tempDirectory(), "solids");
  setenv("STORED_SOLIDS", newPath.c_str(), /*overwrite=*/0);
  char const* const path = getenv("STORED_SOLIDS");
  std::string stored[2];
  for (std::string& bytes : stored) {
    EXPECT_EXIT(storeSolids(path), testing::ExitedWithCode(0), "");
    std::ifstream file(path, std::ios::binary);
    bytes.assign(std::istreambuf_iterator<char>(file), {});
    std::remove(path);
  }
  EXPECT_FALSE(stored[0].empty());
  EXPECT_TRUE(stored[0] == stored[1]);
}

}
