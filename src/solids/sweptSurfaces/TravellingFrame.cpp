#include "solids/sweptSurfaces/TravellingFrame.h"

#include "basalt/Geometry.h"
#include "pictor/curves/GCurve.h"
#include "solids/transports/Transport.h"

Err getTravellingFrame(Transport const& transport, GCurve const& path, Frame const& start, double from, double to,
                       Frame* frame, Frame* deriv) {
  Trf trf, dTrf;
  if (transport.getCurveTransportTrf(&path, from, to, &trf, deriv ? &dTrf : nullptr)) return ERR_FAILURE;
  *frame = start;
  if (frame->transform(trf)) return ERR_FAILURE;
  if (!deriv) return ERR_SUCCESS;
  *deriv = start;
  if (deriv->transform(dTrf)) return ERR_FAILURE;
  if (!transport.pathIsInvariant()) path.evaluate(false, to, nullptr, deriv->m_origin);
  return ERR_SUCCESS;
}
