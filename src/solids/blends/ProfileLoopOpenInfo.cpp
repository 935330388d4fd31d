/*
 * Counts the open profiles of a blend and derives from that whether the blend is allowed.
 * ProfileLoopOpenInfo reads either sections or loops, whichever pointer its constructor set, so
 * the counting needs just size() and isProfileOpen(). checkOpenProfiles turns the two answers into
 * an error code.
 */
#include "solids/blends/ProfileLoopOpenInfo.h"

#include "basalt/diagnostics/Reports.h"
#include "solids/blends/BlendSection.h"

static char const A_SOURCE[] = "CreateBlend";

static void checkRange(int first, int last, int count) {
  if (first < 0 || last < first || last >= count) A_WARN(8, "Invalid input for ProfileLoopOpenInfo constructor.");
}

ProfileLoopOpenInfo::ProfileLoopOpenInfo(OwnerArr<BlendSection> const* sections, int first, int last)
    : m_pSections(sections), m_first(first), m_last(last) {
  // size() reads the pointers set above, so it can be called here. A bad range is only reported;
  // the later answers don't depend on it.
  checkRange(first, last, size());
}

ProfileLoopOpenInfo::ProfileLoopOpenInfo(Arr<CurveLoop const*> const* loops, int first, int last)
    : m_pLoops(loops), m_first(first), m_last(last) {
  checkRange(first, last, size());
}

int ProfileLoopOpenInfo::size() const {
  if (m_pLoops) return m_pLoops->size();
  if (m_pSections) return m_pSections->size();
  return A_FAIL(0, 8, "Invalid ProfileLoopOpenInfo object.");
}

bool ProfileLoopOpenInfo::isProfileOpen(int i) const {
  if (m_pLoops) return (*m_pLoops)[i]->isOpen();
  if (m_pSections) return (*m_pSections)[i]->isOpen();
  return A_FAIL(false, 8, "Invalid ProfileLoopOpenInfo object.");
}

Err ProfileLoopOpenInfo::checkOpenClosedConfigForProfiles(bool* valid, bool* latitudinallyOpen) const {
  if (valid) *valid = false;
  if (latitudinallyOpen) *latitudinallyOpen = false;
  if (!valid && !latitudinallyOpen)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ProfileLoopOpenInfo::checkOpenClosedConfigForProfiles.");

  int const count = size();
  int numOpen = 0, numInnerOpen = 0;
  for (int i = 0; i < count; ++i) {
    if (!isProfileOpen(i)) continue;
    ++numOpen;
    if (i > 0 && i < count - 1) ++numInnerOpen;
  }
  // Two profiles pass in any mix, such as a closed one blended to an open one: numOpen is 1 and
  // numInnerOpen 0, so it is valid and not latitudinallyOpen.
  if (valid) *valid = count == 2 || numOpen == 0 || numOpen == count;
  if (latitudinallyOpen) *latitudinallyOpen = numOpen == count || (numInnerOpen > 0 && numInnerOpen < count - 2);
  return ERR_SUCCESS;
}

Err checkOpenProfiles(ProfileLoopOpenInfo const& profiles, bool createEndFaces) {
  bool isValid = false, isLatitudinallyOpen = false;
  if (profiles.checkOpenClosedConfigForProfiles(&isValid, &isLatitudinallyOpen)) return ERR_FAILURE;
  if (!isValid)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for createMultiSectionBlendFaces: both open and closed interior loops.");
  // Side faces that form no ring leave no closed boundary for an end face to fill.
  if (createEndFaces && isLatitudinallyOpen)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid request to create end faces for a latitudinally open shell.");
  return ERR_SUCCESS;
}
