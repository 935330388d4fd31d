/*
 * Stores the settings of a tessellation, each setter checking its value before the assignment, so
 * that a rejected value throws and leaves the previous setting in place.
 */
#include "solids/tessellation/SolidOrShellTessellationControls.h"

#include "gensrc/PublicCall.h"

void SolidOrShellTessellationControls::setAccuracy(double accuracy) {
  PublicCall().checkPositiveLength(accuracy, "accuracy");
  m_accuracy = accuracy;
}

// Limited like a length.
void SolidOrShellTessellationControls::setMinExternalAngleBetweenTriangles(double minExternalAngleBetweenTriangles) {
  PublicCall().checkPositiveLength(minExternalAngleBetweenTriangles, "minExternalAngleBetweenTriangles");
  m_minExternalAngleBetweenTriangles = minExternalAngleBetweenTriangles;
}

// The limit is in radians: 60 degrees is about 1.047, so by the message a 30 meant as degrees is
// refused. No triangle can have a smallest angle above 60 degrees, since its three angles add up
// to 180.
void SolidOrShellTessellationControls::setMinAngleInTriangle(double minAngleInTriangle) {
  PublicCall().checkInRange(isMinAngleInTriangleInRange(minAngleInTriangle), "minAngleInTriangle",
                            "The given value for minAngleInTriangle must be at least 0 and less than 60 degrees, "
                            "expressed in radians. The value 0 means to ignore the minimum angle constraint.");
  m_minAngleInTriangle = minAngleInTriangle;
}

void SolidOrShellTessellationControls::setLevelOfDetail(double levelOfDetail) {
  PublicCall().checkInRange(isLevelOfDetailInRange(levelOfDetail), "levelOfDetail",
                            "The given value for levelOfDetail must lie between 0 and 1 (inclusive).");
  m_levelOfDetail = levelOfDetail;
}
