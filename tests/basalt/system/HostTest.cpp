/*
 * Looks up functions by name, links and detaches a module, answers log messages and reads planes
 * back from a filter; tests that change process-wide state undo it at their end.
 */
#include "basalt/Host.h"

#include <gtest/gtest.h>

#include "basalt/system/Modules.h"

static int answerToAll(int) { return 42; }
A_ENTRY(answerToAll)

TEST(Host, entriesAreFoundByName) {
  for (char const* name : {"Pictor", "Morfbase.dll"}) {
    ADynamicLinkLibrary* library = ADynamicLinkLibrary::loadLibrary(name);
    ASSERT_TRUE(library);
    // The cast has to match the signature of answerToAll, as the name carries no type.
    auto* entry = reinterpret_cast<int (*)(int)>(library->getProcAddress("answerToAll"));
    ASSERT_TRUE(entry);
    EXPECT_EQ(42, entry(0));
    // malloc belongs to the C library and not to the entry registered above, yet it is found.
    EXPECT_TRUE(library->getProcAddress("malloc"));
    EXPECT_FALSE(library->getProcAddress("noSuchEntry"));
  }
  EXPECT_FALSE(ADynamicLinkLibrary::loadLibrary("/tmp/other.so"));
  EXPECT_FALSE(ADynamicLinkLibrary::loadLibrary(nullptr));
}

TEST(Host, modulesStayLinkedUntilTheyAreDetached) {
  static DllStatics module{"TestModule", 0};
  EXPECT_EQ(1, DllStatics::DllMainFunc(module, nullptr, 1));
  EXPECT_FALSE(DllStatics::isLinked("TestModule"));
  DllStatics::makeNewLinkLibrary(module);
  // Linking twice counts once: the single detach below must be enough.
  DllStatics::makeNewLinkLibrary(module);
  EXPECT_TRUE(DllStatics::isLinked("TestModule"));
  EXPECT_EQ(1, DllStatics::DllMainFunc(module, nullptr, 0));
  EXPECT_FALSE(DllStatics::isLinked("TestModule"));
}

TEST(Host, logAsksTheHost) {
  EXPECT_TRUE(DataExchangeLogWrapper::logMessage(6, 2, false));
  DataExchangeLogWrapper::setAnswer([](int message, int, bool) { return message != 6; });
  EXPECT_FALSE(DataExchangeLogWrapper::logMessage(6, 2, false));
  // Without this, later tests would have message 6 refused.
  DataExchangeLogWrapper::setAnswer(nullptr);
}

TEST(Host, planeFilterKeepsItsPlanes) {
  Arr<SimplePlane> planes(3);
  planes[2].m_origin = XYZ(1, 2, 3);
  // The count 2 differs from the 3 planes, so a mix-up of the two would show.
  Owner<PointCloudFilter> const filter = PointCloudFilter::createMultiPlaneFilter(planes, 2);
  MultiPlaneFilter const* const read = PointCloudFilter::extractMultiPlaneFilter_(*filter);
  ASSERT_TRUE(read);
  EXPECT_EQ(2, read->getCount());
  ASSERT_EQ(3, read->getPlanes().size());
  EXPECT_EQ(planes[2].m_origin, read->getPlanes()[2].m_origin);
  EXPECT_FALSE(PointCloudFilter::extractMultiPlaneFilter_(PointCloudFilter()));
}
