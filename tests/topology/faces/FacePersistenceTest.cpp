/*
 * Replays what happens to faces read from older data, without any file: the tests look up the
 * conversion functions in the runtime class tables and call them on faces built in memory.
 * Detached fields go through a scratch object that is created, filled, converted and destroyed.
 * Upgraders are picked by version and work on the face in place. Since a plane with skew axes is
 * wanted, setRawAxis writes straight into the object.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

// Runs just the upgraders registered for this version, not those of later ones. If none has that
// number, nothing happens, and the caller's checks have to notice.
void upgrade(Face* face, int version) {
  for (ADDUpgrader const& upgrader : Face::s_GetARunTimeClass()->getTable().m_upgraders)
    if (upgrader.m_version == version) upgrader.m_upgrade(face);
}

// As only older files hold them.
void setRawAxis(Plane* plane, char const* field, XYZ const& axis) {
  // Looks the field up by name and writes three doubles at its offset, past any setter that might
  // adjust them. The field must therefore hold three adjacent doubles; an unknown name writes
  // nothing.
  for (ADDEntry const& entry : Plane::s_GetARunTimeClass()->getTable().m_fields)
    if (!std::strcmp(entry.m_name, field))
      std::copy(&axis.x, &axis.x + 3, reinterpret_cast<double*>(reinterpret_cast<char*>(plane) + entry.m_offset));
}

TEST(FacePersistenceTest, OldFlagFieldsBecomeBits) {
  ADetached const* const old = Face::s_GetARunTimeClass()->getTable().m_detached;
  ASSERT_TRUE(old);
  for (bool isFlipped : {false, true}) {
    // Starts with the opposite flip, so the conversion has to change it.
    Face face(nullptr, new Plane, nullptr, !isFlipped);
    void* const scratch = old->m_create();
    // The scratch object begins with two bools: envelope is current, then normal is flipped. They
    // get opposite values, so mixing them up would show.
    static_cast<bool*>(scratch)[0] = !isFlipped;
    static_cast<bool*>(scratch)[1] = isFlipped;
    old->m_convert(scratch, &face);
    old->m_destroy(scratch);
    EXPECT_EQ(face.isEnvelopeCurrent(), !isFlipped);
    EXPECT_EQ(face.isNormalFlipped(), isFlipped);
  }
}

TEST(FacePersistenceTest, OldEnvelopesAreMeasuredAgain) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({1, 2}, {3, 5})});
  Face* const face = getFace(*sheet, 0);
  // Far too large on purpose: the upgrade must measure the loops again and get (1, 2) to (3, 5).
  const_cast<Surface*>(face->getOwnSurface())->setEnvelope(Envelope(UV(-9, -9), UV(9, 9)));
  upgrade(face, 2);
  Envelope envelope;
  ASSERT_EQ(face->getEnvelope(&envelope), ERR_SUCCESS);
  EXPECT_TRUE(UV(envelope[0]) == UV(1, 2) && UV(envelope[1]) == UV(3, 5));
}

TEST(FacePersistenceTest, SkewPlanesAreMended) {
  for (bool orientFlag : {false, true}) {
    Owner<Geometry> const sheet = makeSheet({makeCircle(4)});
    Face* const face = getFace(*sheet, 0);
    auto* const plane = const_cast<Plane*>(static_cast<Plane const*>(face->getOwnSurface()));
    plane->setOrientFlag(orientFlag);
    setRawAxis(plane, "m_xVec", XYZ(2, 0, 0));
    setRawAxis(plane, "m_yVec", XYZ(1, 1, 0));
    upgrade(face, 4);
    XYZ x, y, origin;
    plane->getVecs(x, y, nullptr, origin);
    EXPECT_TRUE(almostEqual(x, XYZ(1, 0, 0)) && almostEqual(y, XYZ(0, 1, 0)) && almostEqual(origin, XYZ()));
    EXPECT_EQ(plane->getOrientFlag(), orientFlag);
    // The corner stays where the old axes had it.
    UV corner;
    // The corner had the parameters (0, 1). With the old axes (2, 0, 0) and (1, 1, 0) that is the
    // point (1, 1, 0), which has the parameters (1, 1) on the mended axes.
    face->getFirstLoop()->first()->getEndUV(0, 1, corner);
    EXPECT_NEAR(corner.u, 1, 1e-9);
    EXPECT_NEAR(corner.v, 1, 1e-9);
  }

  Face face(nullptr, new Plane, nullptr, false);
  auto* const plane = const_cast<Plane*>(static_cast<Plane const*>(face.getOwnSurface()));
  // Parallel to the x axis, so the two span no plane. The upgrade reports this and leaves the axis
  // as it is.
  setRawAxis(plane, "m_yVec", XYZ(3, 0, 0));
  DbgReportCapture const reports;
  upgrade(&face, 4);
  EXPECT_EQ(reports.count("Encountered a degenerate plane while upgrading face."), 1);
  EXPECT_TRUE(almostEqual(plane->getYDir(), XYZ(3, 0, 0)));
}

}
