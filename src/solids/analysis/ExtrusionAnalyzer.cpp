/*
 * Creates analyzers and answers their questions from a finished analysis that they share. Creation
 * checks the direction, runs the analysis and wraps it only if it succeeded, so the getters can
 * forward without checking anything. One way of creating reports an outcome; the other builds on
 * it and turns each failure into an exception.
 */
#include "solids/analysis/ExtrusionAnalyzer.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "solids/analysis/ExtrusionAnalysis.h"
#include "surfaces/analytic/Plane.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "ExtrusionAnalyzer";

Owner<ExtrusionAnalyzer> ExtrusionAnalyzer::create_(Geometry const* solidGeometry, Plane const* plane, XYZ direction,
                                                    ExtrusionAnalyzerCreateOutcome* outcome) {
  *outcome = EACONotTransverse;
  // The outcome is set ahead of each step that can fail, so an early return already carries the
  // right reason.
  if (vecsAreOrthogonal(plane->getNorm(), direction)) return nullptr;

  // Not const yet, since analyze() changes it; the analyzer then holds it as const.
  auto analysis = std::make_shared<ExtrusionAnalysis>(solidGeometry, *plane, direction);
  *outcome = EACOAnalysisFailed;
  if (analysis->analyze()) return nullptr;
  *outcome = EACOSuccess;
  return Owner<ExtrusionAnalyzer>(new ExtrusionAnalyzer(std::move(analysis)));
}

Owner<ExtrusionAnalyzer> ExtrusionAnalyzer::createForAPI_(Geometry const* solidGeometry, Plane const* plane,
                                                          XYZ direction) {
  ExtrusionAnalyzerCreateOutcome outcome;
  Owner<ExtrusionAnalyzer> analyzer = create(solidGeometry, plane, direction, &outcome);
  switch (outcome) {
    case EACOSuccess:
      return analyzer;
    case EACONotTransverse:
      // The only failure blamed on an argument; the others count as failed operations.
      throw ArgumentException(getImplementationId(A_SOURCE), "direction",
                              "Extrusion direction must be transverse to the input plane.");
    case EACOConstructionFailed:
      throw InvalidOperationException(getImplementationId(A_SOURCE), "ExtrusionAnalyzer's construction failed.");
    case EACOAnalysisFailed:
      throw InvalidOperationException(getImplementationId(A_SOURCE), "ExtrusionAnalyzer's analysis failed.");
  }
  // Reached only if the outcome is none of the values above.
  throw InternalException(getImplementationId(A_SOURCE), "Unexpected error in ExtrusionAnalyzer creation.");
}

crs::Map<GFace const*, ExtrusionAnalyzerFaceAlignment::Enum> ExtrusionAnalyzer::calculateFaceAlignment_() const {
  return m_analysis->calculateFaceAlignment();
}

GFace* ExtrusionAnalyzer::getExtrusionBase_() const { return m_analysis->getExtrusionBase(); }

XYZ ExtrusionAnalyzer::getExtrusionDirection_() const { return m_analysis->getDirection(); }

double ExtrusionAnalyzer::getStartParameter_() const { return m_analysis->getStartParameter(); }

double ExtrusionAnalyzer::getEndParameter_() const { return m_analysis->getEndParameter(); }
