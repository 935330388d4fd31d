/*
 * Writes bytes as older versions would have and loads them as the present Region. OldRegion has
 * the old fields, and readOld stores it under the class name Region with a chosen version number.
 * On loading, fields that Region still has are matched, those in the legacy table go into a
 * LegacyRegion and are converted, and the others are dropped. Upgraders run depending on the
 * version or a GUID, and hasWidth may refuse the result.
 */
#include <gtest/gtest.h>

#include "basalt/objects/Archive.h"

// Files of older versions: written through twins that carry the old name and table.
namespace {
struct Style {
  A_RUNTIME_PLAIN(Style)
  int m_id = -1;
};

struct Region {
  A_RUNTIME_PLAIN(Region)
  double m_width = 2;
  int m_kept = 0;
  Owner<Style> m_style;
  Style* m_default = nullptr;
  Arr<int> m_upgrades;  // which ones ran
};

// The width was a radius, and the styles stood in the region.
struct LegacyRegion {
  double m_radius = 0;
  Owner<Style> m_first;
  Owner<Style> m_second;
};
ADDTable const LEGACY_TABLE{
    8, 0, {A_FIELD(LegacyRegion, m_radius), A_FIELD(LegacyRegion, m_first), A_FIELD(LegacyRegion, m_second)}};
// Supplies a scratch LegacyRegion that receives the old fields, and the function that carries them
// over. The radius 3 becomes the width 6. The first style moves on; the second stays with the
// scratch object and is destroyed with it.
ADetached const LEGACY{AClassFactory<LegacyRegion>::create, AClassFactory<LegacyRegion>::destroy, &LEGACY_TABLE,
                       [](void* scratch, void* object) {
                         auto& old = *static_cast<LegacyRegion*>(scratch);
                         auto& region = *static_cast<Region*>(object);
                         region.m_width = 2 * old.m_radius;
                         region.m_style = std::move(old.m_first);
                       }};

template <int N>
void mark(void* object) {
  static_cast<Region*>(object)->m_upgrades.append(N);
}
// Judges the converted region: the radius -1 gives the width -2 and so a refusal.
bool hasWidth(void const* object) { return static_cast<Region const*>(object)->m_width > 0; }

struct OldRegion {
  int m_kept = 5;
  double m_radius = 3;
  // Neither this field nor m_lost has a place in Region or in the legacy table, so both are
  // dropped.
  AString m_dropped = "text";
  Owner<Style> m_lost;
  Owner<Style> m_first;
  Owner<Style> m_second;
  Style* m_default = nullptr;
};

// Returns an empty owner when loading is refused; the error code is ignored because the callers
// judge the object.
Owner<Region> readOld(OldRegion const& old, int version) {
  ARuntimeClass const twin(
      "Region", sizeof(OldRegion), AClassFactory<OldRegion>::create, AClassFactory<OldRegion>::destroy, nullptr,
      ADDTable{8,
               version,
               {A_FIELD(OldRegion, m_kept), A_FIELD(OldRegion, m_radius), A_FIELD(OldRegion, m_dropped),
                A_FIELD(OldRegion, m_lost), A_FIELD(OldRegion, m_first), A_FIELD(OldRegion, m_second),
                A_FIELD(OldRegion, m_default)}},
      false);
  std::vector<uint8_t> bytes;
  EXPECT_EQ(ERR_SUCCESS, storeObject(&old, &twin, &bytes));
  void* region = nullptr;
  (void)loadObject(bytes, Region::s_GetARunTimeClass(), &region);
  return Owner<Region>(static_cast<Region*>(region));
}
}
A_CLASS(Style, ADDTable{4, 0, {A_FIELD(Style, m_id)}})
A_CLASS(Region, ADDTable{8,
                         4,
                         {A_FIELD(Region, m_width), A_FIELD(Region, m_kept), A_FIELD(Region, m_style),
                          A_FIELD(Region, m_default)},
                         {{3, mark<3>}, {1, mark<1>}},
                         &LEGACY,
                         hasWidth})

TEST(ArchiveUpgrade, legacyFieldsAreConvertedOthersDropped) {
  OldRegion old;
  old.m_lost.reset(new Style);
  old.m_first.reset(new Style);
  old.m_first->m_id = 9;
  old.m_second.reset(new Style);

  struct Case {
    Style* target;
    bool isKept;
  } const cases[] = {{old.m_first.get(), true}, {old.m_second.get(), false}, {old.m_lost.get(), false}};
  for (Case const& c : cases) {
    old.m_default = c.target;
    Owner<Region> const region = readOld(old, 2);
    ASSERT_TRUE(region);
    EXPECT_EQ(6, region->m_width);
    EXPECT_EQ(5, region->m_kept);
    ASSERT_TRUE(region->m_style);
    EXPECT_EQ(9, region->m_style->m_id);
    EXPECT_EQ(c.isKept ? region->m_style.get() : nullptr, region->m_default);  // never one that went with its field
  }
}

TEST(ArchiveUpgrade, upgradersRunUpToTheirVersion) {
  struct Case {
    int version;
    std::vector<int> upgrades;
  } const cases[] = {{0, {1, 3}}, {1, {1, 3}}, {2, {3}}, {3, {3}}, {4, {}}};
  // An upgrader runs for files whose version isn't above its own: version 2 needs 3 but not 1. The
  // table lists 3 before 1, yet they run in ascending order.
  for (Case const& c : cases) {
    SCOPED_TRACE(c.version);
    Owner<Region> const region = readOld(OldRegion(), c.version);
    ASSERT_TRUE(region);
    EXPECT_EQ(c.upgrades, std::vector<int>(region->m_upgrades.begin(), region->m_upgrades.end()));
  }
}

TEST(ArchiveUpgrade, classesMayRefuseWhatTheyRead) {
  OldRegion old;
  old.m_radius = -1;
  old.m_first.reset(new Style);
  EXPECT_FALSE(readOld(old, 2));
}

TEST(ArchiveUpgrade, guidOfTheFileDecides) {
  auto store = [] {
    std::vector<uint8_t> bytes;
    EXPECT_EQ(ERR_SUCCESS, storeObject(std::make_unique<Region>().get(), Region::s_GetARunTimeClass(), &bytes));
    return bytes;
  };
  // This file has to be written before the GUID is added, so that it lacks it. Both variables are
  // static because the callback stays registered: a repeated test must not add it again or take a
  // newer file for the old one.
  static std::vector<uint8_t> const before = store();
  static bool const isAdded = (DDInit::s_initCallbacks.push_back([] {
    GUIDvalue const id{"0F2C7A6E-5C39-4B1B-9D0B-6E2B8C5A7D11"};
    DD::checkIncomingGuid(id, false);
    DD::addUpgradeImpl(Region::s_GetARunTimeClass(), id, mark<100>);
  }),
                               true);
  ASSERT_TRUE(isAdded);
  for (bool isOld : {true, false}) {
    void* object = nullptr;
    ASSERT_EQ(ERR_SUCCESS, loadObject(isOld ? before : store(), Region::s_GetARunTimeClass(), &object));
    Owner<Region> const read(static_cast<Region*>(object));
    // Both files have version 4, which needs neither mark<1> nor mark<3>, so 100 is the first
    // entry if its upgrader runs.
    EXPECT_EQ(isOld ? 0 : -1, read->m_upgrades.find(100));
  }
}
