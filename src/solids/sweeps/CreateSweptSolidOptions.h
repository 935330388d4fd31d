// The options of sweeps and blends. Builders that are given none use the values of a new object.
#pragma once

#include "Triangulation/creasing/AutoCreasingVersion.h"
#include "basalt/geometry/XYZ.h"

// Carries the choices of sweep and blend builders as plain public fields, each paired with a
// getter and with a setter that returns the object, so that a caller can set several in one
// expression and hand the result over by pointer. The setters share one private helper that
// assigns the value and does nothing else: no range is checked and no option is compared with
// another. What a new object means is defined by the initialisers of the fields alone.
class CreateSweptSolidOptions {
 public:
  // An option added to this list needs its own initialiser. There is no constructor to set it, and
  // a bool without one would hold an indeterminate value in an object declared without braces.
  bool m_checkProfilePlanePerpToPath = true;  // loops must lie in the plane across the path at its start
  bool m_failForClosedSweepWithMismatchedEnds = true;
  bool m_allowCurvedMiterSurfs = true;  // mitres may be ruled surfaces
  bool m_allowDegenLinesAtEnd = true;   // degenerate faces are repaired at the end
  // A number among flags. The setter stores it as given, so zero and negative levels reach the
  // builder unchanged.
  int m_singularityCheckLevel = 3;      // below 3 segments of planar paths go unchecked
  bool m_useOldCanMergeMiterFaces = false;
  bool m_adjustProfileForSurfRev = true;  // as in CreateRevolvedSolidOptions
  bool m_validateMergedFaces = true;
  bool m_checkForGeometricInaccuraciesBeforeMergingFaces = true;
  bool m_useOldCreateSweptBlendSurface = false;
  bool m_reparameterizeHermiteSurfsInCreateMultiSectionSweptBlendSurface = true;
  bool m_usePreComputedUParameters = false;
  bool m_addGapForMistmatchedClosedSweeps = false;
  XYZ m_frameUpVec;  // z of the profile's frame; null: none
  bool m_doNotCheckAnalyticSurfsForInt = false;
  bool m_validateVertexPairs = true;
  bool m_checkWithinRadiusOfCurvatureInCreateMultiSectionSweptBlend = true;
  bool m_allowColinearProfilesInCreateMultiSectionSimpleSweptBlendSurface = true;
  // Has no initialiser here, unlike the flags, so a new object gets whatever default the type
  // itself provides.
  AutoCreasingVersion m_autoCreasingVersion;

  bool getCheckProfilePlanePerpToPath() const { return m_checkProfilePlanePerpToPath; }
  bool getFailForClosedSweepWithMismatchedEnds() const { return m_failForClosedSweepWithMismatchedEnds; }
  bool getAllowCurvedMiterSurfs() const { return m_allowCurvedMiterSurfs; }
  bool getAllowDegenLinesAtEnd() const { return m_allowDegenLinesAtEnd; }
  int getSingularityCheckLevel() const { return m_singularityCheckLevel; }
  bool getUseOldCanMergeMiterFaces() const { return m_useOldCanMergeMiterFaces; }
  bool getAdjustProfileForSurfRev() const { return m_adjustProfileForSurfRev; }
  bool getValidateMergedFaces() const { return m_validateMergedFaces; }
  bool getCheckForGeometricInaccuraciesBeforeMergingFaces() const {
    return m_checkForGeometricInaccuraciesBeforeMergingFaces;
  }
  bool getUseOldCreateSweptBlendSurface() const { return m_useOldCreateSweptBlendSurface; }
  bool getReparameterizeHermiteSurfsInCreateMultiSectionSweptBlendSurface() const {
    return m_reparameterizeHermiteSurfsInCreateMultiSectionSweptBlendSurface;
  }
  bool getUsePreComputedUParameters() const { return m_usePreComputedUParameters; }
  bool getAddGapForMistmatchedClosedSweeps() const { return m_addGapForMistmatchedClosedSweeps; }
  // The pointer leads into this object: it stays good only while the object lives, and a later
  // setFrameUpVec shows through it. Where there is no up vector, the vector behind the pointer is
  // null, not the pointer.
  double const* getFrameUpVec() const { return m_frameUpVec; }
  bool getDoNotCheckAnalyticSurfsForInt() const { return m_doNotCheckAnalyticSurfsForInt; }
  bool getValidateVertexPairs() const { return m_validateVertexPairs; }
  bool getCheckWithinRadiusOfCurvatureInCreateMultiSectionSweptBlend() const {
    return m_checkWithinRadiusOfCurvatureInCreateMultiSectionSweptBlend;
  }
  bool getAllowColinearProfilesInCreateMultiSectionSimpleSweptBlendSurface() const {
    return m_allowColinearProfilesInCreateMultiSectionSimpleSweptBlendSurface;
  }
  AutoCreasingVersion const& getAutoCreasingVersion() const { return m_autoCreasingVersion; }

  // Each returns the object, so that calls chain.
  using Self = CreateSweptSolidOptions;
  // CreateSweptSolidOptions().setAllowCurvedMiterSurfs(false).setSingularityCheckLevel(1) leaves
  // the other 17 fields at their defaults. The result refers to the temporary, so copy it into a
  // variable or use it within the same statement; a reference kept longer would dangle.
  Self& setCheckProfilePlanePerpToPath(bool v) { return set(m_checkProfilePlanePerpToPath, v); }
  Self& setFailForClosedSweepWithMismatchedEnds(bool v) { return set(m_failForClosedSweepWithMismatchedEnds, v); }
  Self& setAllowCurvedMiterSurfs(bool v) { return set(m_allowCurvedMiterSurfs, v); }
  Self& setAllowDegenLinesAtEnd(bool v) { return set(m_allowDegenLinesAtEnd, v); }
  Self& setSingularityCheckLevel(int v) { return set(m_singularityCheckLevel, v); }
  Self& setUseOldCanMergeMiterFaces(bool v) { return set(m_useOldCanMergeMiterFaces, v); }
  Self& setAdjustProfileForSurfRev(bool v) { return set(m_adjustProfileForSurfRev, v); }
  Self& setValidateMergedFaces(bool v) { return set(m_validateMergedFaces, v); }
  Self& setCheckForGeometricInaccuraciesBeforeMergingFaces(bool v) {
    return set(m_checkForGeometricInaccuraciesBeforeMergingFaces, v);
  }
  Self& setUseOldCreateSweptBlendSurface(bool v) { return set(m_useOldCreateSweptBlendSurface, v); }
  Self& setReparameterizeHermiteSurfsInCreateMultiSectionSweptBlendSurface(bool v) {
    return set(m_reparameterizeHermiteSurfsInCreateMultiSectionSweptBlendSurface, v);
  }
  Self& setUsePreComputedUParameters(bool v) { return set(m_usePreComputedUParameters, v); }
  Self& setAddGapForMistmatchedClosedSweeps(bool v) { return set(m_addGapForMistmatchedClosedSweeps, v); }
  Self& setFrameUpVec(XYZ const& v) { return set(m_frameUpVec, v); }
  Self& setDoNotCheckAnalyticSurfsForInt(bool v) { return set(m_doNotCheckAnalyticSurfsForInt, v); }
  Self& setValidateVertexPairs(bool v) { return set(m_validateVertexPairs, v); }
  Self& setCheckWithinRadiusOfCurvatureInCreateMultiSectionSweptBlend(bool v) {
    return set(m_checkWithinRadiusOfCurvatureInCreateMultiSectionSweptBlend, v);
  }
  Self& setAllowColinearProfilesInCreateMultiSectionSimpleSweptBlendSurface(bool v) {
    return set(m_allowColinearProfilesInCreateMultiSectionSimpleSweptBlendSurface, v);
  }
  Self& setAutoCreasingVersion(AutoCreasingVersion const& v) { return set(m_autoCreasingVersion, v); }

 private:
  // T is deduced from both arguments, so a setter whose parameter type differs from its field
  // doesn't compile instead of converting silently. Conversions can still happen earlier, where
  // the setter is called: an int given to a bool setter arrives as true or false.
  template <class T>
  Self& set(T& field, T const& value) {
    field = value;
    return *this;
  }
};
