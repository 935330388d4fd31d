/*
 * Checks the text that shape builds write to log files, as chosen by debug modes. The fixture
 * points the journal directory at a folder of its own and zeroes the static counters; build then
 * runs a whole TessShapeFactory build under the modes that a ModeScope has switched on, and read
 * fetches the file for comparison. A mode must therefore be on before build is called.
 */
#include "builders/tessellated/ShapeBuildLogOutput.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/system/FileNames.h"
#include "builders/SampleFaceSets.h"

namespace {

using Mode = TessShapeFactory;
using Faces = std::vector<std::vector<Polygon3d>>;

// Switches a mode on for a block and off at its end, without restoring an earlier state. The name
// has to be one that DebugModes::find knows, as its result is dereferenced at once.
class ModeScope {
 public:
  explicit ModeScope(char const* name) : m_mode(*DebugModes::find(name)) { m_mode.set(true); }
  ~ModeScope() { m_mode.set(false); }

 private:
  DebugModes::DebugMode const& m_mode;
};

// Logs go into a folder of the test's own.
class ShapeBuildLogOutputTest : public testing::Test {
 protected:
  void SetUp() override {
    m_folder = std::filesystem::path(AutoName::tempDirectory().str()) / "logs";
    std::filesystem::create_directory(m_folder);
    AutoName::setJournalDirectory(m_folder.string());
    // The counters are static and would go on counting from test to test, while the expected log
    // starts with number 0.
    ShapeBuildLog::s_logCounter = ShapeBuildLog::s_buildCounter = 0;
  }
  void TearDown() override {
    AutoName::setJournalDirectory("");
    std::filesystem::remove_all(m_folder);
  }

  static Err build(Mode::Mode mode, std::vector<Faces> const& faceSets) {
    // Only the part after the last slash is expected in the logs, between double angle brackets,
    // which is why three of them open the name there.
    AString const logName = "/some/where/<walls>__ 3", logFileName = "builds";
    TessShapeFactory factory(&logName, &logFileName);
    for (Faces const& faces : faceSets) {
      Arr<TessFaceDesc> faceSet = makeFaceSet(faces);
      EXPECT_EQ(factory.addFaceSet(faceSet), ERR_SUCCESS);
    }
    OwnerArr<GNode> nodes;
    bool hasInvalidData, areSolidsExpected;
    Arr<Arr<TessellatedBuildIssue>> issues;
    return factory.build(mode, nodes, hasInvalidData, areSolidsExpected, issues);
  }

  std::string read(char const* name) const {
    std::stringstream text;
    text << std::ifstream(m_folder / name).rdbuf();
    return text.str();
  }

  std::filesystem::path m_folder;
};

TEST_F(ShapeBuildLogOutputTest, BuildsAreDescribed) {
  // The second face consists of one empty loop, which accounts for both issues in the expected
  // log: the loop is empty, and without it the face has no loops left.
  Faces const openSquare = {{makeSquare3d(0, 2)}, {{}}};
  {
    ModeScope const scope("UseTessellatedShapeBuilderWithVeryShortLogs");
    ASSERT_EQ(build(Mode::GEOMETRY_OR_MESH, {makeCubeFaces(1)}), ERR_SUCCESS);
  }
  ModeScope const scope("UseTessellatedShapeBuilderWithLogs"), checked("TessellatedShapeBuilderWithDebugValidation");
  // Both builds go into one file, where the second adds its entry with number 1 below the first.
  ASSERT_EQ(build(Mode::GEOMETRY_OR_MESH, {openSquare}), ERR_SUCCESS);
  EXPECT_EQ(read("builds.log"),
            "0) Logging <<<walls>__ 3>> :\n"
            "   6 input faces, <Debug Validity=not checked><Simple Validity=not checked>\n"
            "      ShapeBuildLog with 1 shell logs - isSolid=1, invalidData=0, input face qua=6 :\n"
            "                  no issues at all\n"
            "1) Logging <<<walls>__ 3>> :\n"
            "   2 input faces, <Debug Validity=valid>\n"
            "      ShapeBuildLog with 1 shell logs - isSolid=0, invalidData=0, input face qua=2 :\n"
            "                  1 shells with real issues in the shape\n"
            "                  1 shells with issues in the shape\n"
            "                     shape=EmptyLoop : 1\n"
            "                     shape=LostAllLoops : 1\n"
            "            (0/1) : ShellBuildLog:\n"
            "                  NumberOfFaces - 2\n"
            "                  NumberOfFacesWithInnerLoops - 0\n"
            "                  NumberOfAddedFaces - 0\n"
            "                  NumberOfDroppedFaces - 0\n"
            "                  wasAborted - 0\n"
            "                  failed - 0\n"
            "                  shell with shape issues : 2 of 2 types:\n"
            "                        BuildIssue 2 (EmptyLoop) : 1, 0\n"
            "                        BuildIssue 9 (LostAllLoops) : 1\n");

  // A log that can't be written must not make the build fail.
  AutoName::setJournalDirectory((m_folder / "missing").string());
  EXPECT_EQ(build(Mode::GEOMETRY_OR_MESH, {openSquare}), ERR_SUCCESS);
}

TEST_F(ShapeBuildLogOutputTest, SetsWithoutGeometryAreKept) {
  // The triangles share the side between (0, 0, 0) and (1, 0, 0), so their 6 corners are 4
  // vertices, numbered 0 to 3. The set isn't closed, which is why a build for solids only is
  // cancelled and logged.
  Faces const triangles = {{{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}}, {{{1, 0, 0}, {0, 0, 0}, {0, -1, 0}}}};
  {
    ModeScope const scope("TessellatedShapeBuilderLogNonGeometryFaceSets");
    EXPECT_EQ(build(Mode::SOLIDS_ONLY, {triangles}), ERR_CANCELLED);
  }
  std::string const text = read("logHruFaceSet.log");
  EXPECT_EQ(
      text.find("Logging Face Set 0) with 2 faces - <<<walls>__ 3>> : <<ERR_CANCELLED <<1>> : mode=0, faceSet=0 : "
                "invalidData=0, isSolid=1, builtFaces=0>>\n\t Vertex 0 : "),
      0u);
  EXPECT_NE(text.find("\t Vertex 3 : "), std::string::npos);
  EXPECT_EQ(text.find("\t Vertex 4 : "), std::string::npos);
  EXPECT_NE(text.find("\tFace 1 with 1 loops\n\t\tLoop 0 with 3 vertices\n\t\t\t#"), std::string::npos);

  // The other mode is off again by now. The raw one writes coordinates at each corner, where the
  // other has a reference that starts with a hash sign.
  ModeScope const scope("TessellatedShapeBuilderLogNonGeometryFaceSetsRaw");
  EXPECT_EQ(build(Mode::SOLIDS_ONLY, {triangles}), ERR_CANCELLED);
  EXPECT_NE(read("logHruFaceSet.log").find("\t\t\t1.000000000000 0.000000000000 0.000000000000\n"), std::string::npos);
}

}
