/*
 * Sets the switches of validation options on three levels, basic, advanced and debug, each
 * building on the one before. The strict settings of a level include those of the levels below it,
 * and the single setters return the object for chaining. Other options can be converted to the
 * debug form, where the run-time type of the source decides whether its advanced switches are
 * kept.
 */
#include "topology/validation/GeomValidationOptions.h"

A_CLASS_NO_FACTORY(GeomValidationOptions)
A_CLASS_NO_FACTORY(AdvancedGeomValidationOptions)
A_CLASS_NO_FACTORY(DebugGeomValidationOptions)

void GeomValidationOptions::setToValidateStrictly() {
  m_allowBorderlineIntersections = false;
  m_checkForShortEdges = true;
  // Follows the type at the time of the call, so the type must be set first; a later change from
  // open shell to solid doesn't switch the check on.
  m_checkSolidOrVoidOrientation = closedGeomValidationType(m_validationType);
}

GeomValidationOptions& GeomValidationOptions::setGeomValidateWarnType(GeomValidateWarnType type) {
  m_warnType = type;
  // The result has the base type, so in a chain the setters of a derived class must come first.
  return *this;
}

GeomValidationOptions& GeomValidationOptions::setGeomValidationType(GeomValidationType type) {
  m_validationType = type;
  if (!closedGeomValidationType(type)) m_checkSolidOrVoidOrientation = false;
  return *this;
}

GeomValidationOptions& GeomValidationOptions::setAllowBorderlineIntersections(bool allow) {
  m_allowBorderlineIntersections = allow;
  return *this;
}

GeomValidationOptions& GeomValidationOptions::setCheckForShortEdges(bool check) {
  m_checkForShortEdges = check;
  return *this;
}

GeomValidationOptions& GeomValidationOptions::setCheckSolidOrVoidOrientation(bool check) {
  m_checkSolidOrVoidOrientation = check;
  return *this;
}

AdvancedGeomValidationOptions::AdvancedGeomValidationOptions() { setGeomValidateWarnType(GVW_SILENT); }

void AdvancedGeomValidationOptions::setToValidateStrictly() {
  GeomValidationOptions::setToValidateStrictly();
  m_checkEdgeTessellation = true;
  m_checkForOverlappingFaces = true;
  m_checkEdgeLoopAndFaceEnvelopes = true;
  m_allowDegenerateEdges = false;
}

AdvancedGeomValidationOptions& AdvancedGeomValidationOptions::setCheckEdgeTessellation(bool check) {
  m_checkEdgeTessellation = check;
  return *this;
}

AdvancedGeomValidationOptions& AdvancedGeomValidationOptions::setCheckForOverlappingFaces(bool check) {
  m_checkForOverlappingFaces = check;
  return *this;
}

AdvancedGeomValidationOptions& AdvancedGeomValidationOptions::setCheckEdgeLoopAndFaceEnvelopes(bool check) {
  m_checkEdgeLoopAndFaceEnvelopes = check;
  return *this;
}

AdvancedGeomValidationOptions& AdvancedGeomValidationOptions::setAllowDegenerateEdges(bool allow) {
  m_allowDegenerateEdges = allow;
  return *this;
}

void AdvancedGeomValidationOptions::setFromGeomValidationOptions(GeomValidationOptions const& options) {
  // Copies the way of reporting too, so the silent default gives way to the source's setting.
  GeomValidationOptions::operator=(options);
  m_checkEdgeTessellation = false;
  m_checkForOverlappingFaces = false;
  m_checkEdgeLoopAndFaceEnvelopes = false;
  m_allowDegenerateEdges = false;
}

DebugGeomValidationOptions::DebugGeomValidationOptions() {
  setGeomValidateWarnType(GVW_INFORMATION);
  // The type is still open shell here, so the check of the orientation stays off.
  setToValidateStrictly();
}

void DebugGeomValidationOptions::setFromGeomValidationOptions(GeomValidationOptions const& options) {
  if (auto const* advanced = dynamic_cast<AdvancedGeomValidationOptions const*>(&options)) {
    setFromAdvancedGeomValidationOptions(*advanced);
  } else {
    // Without the class name the call would resolve to this same function and never end.
    AdvancedGeomValidationOptions::setFromGeomValidationOptions(options);
  }
}

void DebugGeomValidationOptions::setFromAdvancedGeomValidationOptions(AdvancedGeomValidationOptions const& options) {
  AdvancedGeomValidationOptions::operator=(options);
}
