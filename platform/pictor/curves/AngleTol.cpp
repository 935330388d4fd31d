/*
 * Picks the angle by comparing the set's type with the flags, finest first.
 */
#include "pictor/curves/AngleTol.h"

#include "basalt/Codes.h"
#include "pictor/curves/Tolerances.h"

double getAngleTol(TessEpsCntrl const& tols) {
  return tols.getType() >= FINEST_ANGLES ? 1e-6 : tols.getType() >= FINE_ANGLES ? 1e-5 : TENTH_DEGREE;
}
