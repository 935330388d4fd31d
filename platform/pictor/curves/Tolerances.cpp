/*
 * Derives the numeric limits of a tolerance set from its type and hands them on as sampling
 * tolerances. The set stores just type and version, and each getter works out its value when
 * asked, so a changed default also reaches stored sets. The TessellationTols constructors funnel
 * into the one with three numbers.
 */
#include "pictor/curves/Tolerances.h"

#include "pictor/curves/AngleTol.h"

A_CLASS(TessEpsCntrl, ADDTable{alignof(TessEpsCntrl),
                               1,
                               {A_FIELD(TessEpsCntrl, m_type), A_FIELD(TessEpsCntrl, m_version)},
                               // Sets that were stored before they had a version follow the old rules.
                               {{0, [](void* set) { static_cast<TessEpsCntrl*>(set)->setVersion(0); }}}})

static constexpr int NEWEST_VERSION = 1;

// The set for region polygons samples curves so finely that a point on a curved boundary lies on its polygon.
static constexpr int REGION_POLYGONS = 1;

TessEpsCntrl::TessEpsCntrl() : TessEpsCntrl(0) {}

// The version comes by pointer so that an explicit 0 differs from none given: null yields 1, a
// pointer to 0 keeps 0.
TessEpsCntrl::TessEpsCntrl(int type, int const* version)
    : m_type(type), m_version(version ? *version : NEWEST_VERSION) {}

double TessEpsCntrl::getVertexEps() const { return m_type >= FINE_VERTICES ? 1e-8 : TessDefaults::VertexEps; }

// FINE_VERTICES is masked off first, so a region polygon set combined with it still gets 2.5e-5
// here, while getVertexEps gives 1e-8.
double TessEpsCntrl::getTessTol() const {
  return (m_type & ~FINE_VERTICES) == REGION_POLYGONS ? TessDefaults::FineTessTol : TessDefaults::TessTol;
}

double TessEpsCntrl::getTessAngleTol() const { return TessDefaults::TessAngleTol; }

double TessEpsCntrl::getShortCurveTol() const { return TessDefaults::ShortCurveTol; }

// Sets that differ only in the tripled vertex tolerance are equal.
bool TessEpsCntrl::operator==(TessEpsCntrl const& other) const {
  return m_type == other.m_type && m_version == other.m_version;
}

TessellationTols::TessellationTols() : TessellationTols(TessEpsCntrl()) {}

TessellationTols::TessellationTols(TessEpsCntrl const& tols) : TessellationTols(tols, tols.getTessAngleTol()) {}

TessellationTols::TessellationTols(TessEpsCntrl const& tols, double angle)
    : TessellationTols(tols.getTessTol(), tols.getVertexEps(), angle) {}

// With a chord tolerance alone the vertex tolerance is 0 and the angle stays limited to 15
// degrees.
TessellationTols::TessellationTols(double chord) : TessellationTols(chord, 0, TessDefaults::TessAngleTol) {}

TessellationTols::TessellationTols(double chord, double vertexTol, double angle)
    : m_chordTol(chord), m_vertexTol(vertexTol), m_angleTol(angle) {}

double SplineContinuityToleranceInfo::getTol() const { return TessDefaults::VertexEps; }

double SplineContinuityToleranceInfo::getDerivTolMultiplier() const { return 1; }

double SplineContinuityToleranceInfo::getDeriv2TolMultiplier() const { return 1; }
