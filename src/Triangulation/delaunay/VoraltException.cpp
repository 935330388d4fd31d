/*
 * Ends a run by unwinding to whoever catches, with an optional warning.
 */
#include "Triangulation/delaunay/VoraltException.h"

#include "basalt/diagnostics/Reports.h"

void abortVoralt(char const* message) {
  if (message) dbgWarn(__LINE__, "Triangulation\\VoraltTriangle", message);
  throw VoraltException();
}
