/*
 * Draws a few lines, a point and a region into a list, writes the list to a temporary file and
 * checks what the file holds. The fixture's constructor does the drawing; store turns a list into
 * 32-bit words by way of the file, and restore turns words back into a list. One test reads the
 * words, one compares a second writing with the first, and one changes single words and expects a
 * refusal. Both helpers use the same path, so a call overwrites what the last one left there.
 */
#include "VHLR/printing/ViewportObjList.h"

#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <fstream>

#include "VHLR/bsp/SampleDrawing.h"
#include "basalt/system/AFile.h"
#include "basalt/system/FileNames.h"

namespace {

using Obj = GContextVhlrViewportObj;
using Words = std::vector<int32_t>;

constexpr double DASHES[] = {0.5, 0.25};

// A list of every kind of record that drawing makes.
class ViewportObjListTest : public testing::Test {
 protected:
  GContextVhlrViewportObjList m_list;
  AString const m_path = FileUtil::GenerateNameForNewTempFile(AutoName::tempDirectory(), "list");

  ViewportObjListTest() {
    RefPtr<GElementAttrVhlr> const element = makeElementAttr();
    RefPtr<GLineAttrVhlr> const attr = makeLineAttr(element.get());
    attr->m_entityNumber = 7;
    attr->m_width = 1;
    // The start lies before 0 and the end a hair after it. Both are stored as 0, which the first
    // test reads back.
    addLine(*attr, 0xFF, {{0, 0, 0}, {1, 2, 3}}, -0.5, 1e-10);
    addLine(*attr, 0xFF00, {{0, 0, 0}, {1, 2, 3}, {4, 5, 6}}, 0.25, 0.75);
    // A lone point makes no record, so entity 7 ends up with three objects and not four.
    addLine(*attr, 0xFF00, {{0, 0, 0}}, 0, 1);
    attr->m_pattern = new GLinePatternVhlr;
    attr->m_pattern->m_code = 3;
    for (double const dash : DASHES) attr->m_pattern->m_dashes.append(dash);
    attr->m_width = 2;
    attr->m_flags = VhlrLinePoint;
    // Two equal places with VhlrLinePoint set are recorded as a point.
    addLine(*attr, 0xFF00, {{8, 9, 0}, {8, 9, 0}}, 0, 1);

    RefPtr<GPolymeshAttrVhlr> const mesh = makePolymeshAttr(element.get());
    mesh->m_entityNumber = 8;
    // The id needs more than 32 bits. Cut to its low half it would be 8, the same as the entity
    // number.
    mesh->m_faceId = int64_t(2) << 32 | 8;
    Arr<double[3]> corners;
    Arr<double[2]> uvs;
    for (UV const& corner : {UV(0, 0), UV(4, 0), UV(0, 4)}) {
      corners.append(XYZ(corner.u, corner.v, 0));
      uvs.append(corner);
    }
    Arr<int> counts;
    counts.append(3);
    m_list.addRegion(mesh.get(), 0xFF00, counts, corners, uvs);
  }
  ~ViewportObjListTest() override { FileUtil::deleteFile(m_path); }

  void addLine(GLineAttrVhlr const& attr, uint32_t color, std::vector<XYZ> const& points, double t0, double t1) {
    Arr<double[3]> xyzs;
    for (XYZ const& point : points) xyzs.append(point);
    double const params[] = {t0, t1};
    m_list.addLine(&attr, color, xyzs, params);
  }

  Words store(GContextVhlrViewportObjList const& list) const {
    AFile file;
    // open and close give false on success, while write gives true. The file must be closed before
    // its size is taken, or words still in a buffer would be missed.
    EXPECT_FALSE(file.open(m_path, AFile::CREATE));
    EXPECT_TRUE(list.write(file));
    EXPECT_FALSE(file.close());
    Words words(std::filesystem::file_size(m_path.str()) / 4);
    std::ifstream(m_path.str(), std::ios::binary).read(reinterpret_cast<char*>(words.data()), 4 * words.size());
    return words;
  }
  bool restore(Words const& words, GContextVhlrViewportObjList& list) const {
    // The stream is a temporary that closes at the end of this statement, so the file is complete
    // when AFile opens it.
    std::ofstream(m_path.str(), std::ios::binary).write(reinterpret_cast<char const*>(words.data()), 4 * words.size());
    AFile file;
    EXPECT_FALSE(file.open(m_path, AFile::READ));
    return list.read(file);
  }
};

// Where the records of a file begin, by their type.
std::multimap<int, int> findRecords(Words const& words) {
  std::multimap<int, int> starts;
  // Four words come first: 1904, 0, the number of records and the largest payload. A record is the
  // size of its payload in bytes, its type and the payload, so a payload of 64 bytes puts the next
  // record 2 + 16 = 18 words on.
  for (int at = 4; at < int(words.size()); at += 2 + words[at] / 4) starts.emplace(words[at + 1], at);
  return starts;
}

// Width 1 leaves no record, as it is in force from the start, and the region gets no colour since
// the lines before it were 0xFF00 too.
TEST_F(ViewportObjListTest, AttributesAreRecordedWhenTheyChange) {
  Words const words = store(m_list);
  std::vector<int> types;
  for (int at = 4; at < int(words.size()); at += 2 + words[at] / 4) types.push_back(words[at + 1]);
  EXPECT_EQ(types, (std::vector<int>{Obj::VOT_ENT_ID, Obj::VOT_COLOR, Obj::VOT_LINE, Obj::VOT_COLOR, Obj::VOT_POLYLINE,
                                     Obj::VOT_LINE_WIDTH, Obj::VOT_LINE_PATTERN, Obj::VOT_POINT, Obj::VOT_ENT_ID,
                                     Obj::VOT_FACE_ID, Obj::VOT_REGION}));
  double params[2];
  // Two points of three doubles fill 12 words behind the size and the type, and the parameters
  // follow. The copy avoids reading doubles from a place that may not be aligned for them.
  std::memcpy(params, &words[findRecords(words).find(Obj::VOT_LINE)->second + 2 + 12], sizeof(params));
  EXPECT_EQ(params[0], 0);
  EXPECT_EQ(params[1], 0);
}

TEST_F(ViewportObjListTest, AFileGivesBackWhatWasDrawn) {
  Words const words = store(m_list);
  GContextVhlrViewportObjList restored;
  ASSERT_TRUE(restore(words, restored));
  EXPECT_EQ(store(restored), words);

  // Lookup by id finds nothing until the export maps are built.
  EXPECT_TRUE(restored.findByEntId(7).empty());
  restored.buildExportMaps();
  EXPECT_EQ(restored.findByEntId(7).size(), 3);
  ASSERT_EQ(restored.findByEntId(8).size(), 1);
  ASSERT_EQ(restored.findByFaceId(int64_t(2) << 32 | 8).size(), 1);
  // Objects come in the order drawn, so index 2 is the point. Its colour was recorded before the
  // polyline and still holds.
  GContextVhlrViewportExportObj const& point = *restored.findByEntId(7)[2];
  EXPECT_EQ(point.m_obj->getType(), Obj::VOT_POINT);
  EXPECT_EQ(point.m_color, 0xFF00u);
  EXPECT_EQ(point.m_lineWidth, 2);
  EXPECT_TRUE(std::ranges::equal(point.m_dashes, DASHES));
}

TEST_F(ViewportObjListTest, DamagedFilesAreRefused) {
  Words const words = store(m_list);
  auto const find = [&](int type) { return findRecords(words).find(type)->second; };
  int const polyline = find(Obj::VOT_POLYLINE), pattern = find(Obj::VOT_LINE_PATTERN), region = find(Obj::VOT_REGION);
  // Counts must agree with the size of their payload: the polyline has 3 points, so 2 and 4 fail
  // as -1 does. INT_MAX / 8 dashes take 2147483640 bytes, and 8 more for the code and the count
  // would pass INT_MAX.
  struct {
    char const* name;
    int at;
    std::vector<int> values;
  } const cases[] = {
      {"magic", 0, {1903}},
      {"zero", 1, {1}},
      {"number of records", 2, {-1, words[2] + 1}},
      {"largest payload", 3, {-1, 8, INT_MAX}},
      {"size", 4, {-1, 0, 3, 8, words[3] + 1, INT_MAX}},
      {"type", 5, {100, 111, Obj::VOT_LINE}},
      {"points", polyline + 2, {-1, 2, 4, INT_MAX}},
      {"dashes", pattern + 3, {-1, 1, 3, INT_MAX / 8}},
      {"loops", region + 2, {-1, 0, 2, INT_MAX}},
      {"corners", region + 3, {-1, 2, 4, INT_MAX}},
      {"surface parameters", region + 4, {-1, 2, 4, INT_MAX}},
      {"points of a loop", region + 5, {-1, 4, INT_MAX}},
  };
  for (auto const& c : cases) {
    for (int const value : c.values) {
      Words damaged = words;
      damaged[c.at] = value;
      GContextVhlrViewportObjList list;
      EXPECT_FALSE(restore(damaged, list)) << c.name << " " << value;
      // A refused file must leave the list empty, even if good records came before the damaged
      // one. An empty list is written as the four leading words alone.
      EXPECT_EQ(store(list), (Words{1904, 0, 0, 0})) << c.name << " " << value;
    }
  }
  GContextVhlrViewportObjList list;
  EXPECT_FALSE(restore(Words(words.begin(), words.end() - 1), list));
  // The record's size of 0 agrees with the largest payload given, but leaves no room for a colour.
  EXPECT_FALSE(restore({1904, 0, 1, 0, 0, Obj::VOT_COLOR}, list));
}

}
