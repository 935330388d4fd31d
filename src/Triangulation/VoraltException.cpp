/*
 * Throws to abandon a triangulation, after a warning if there is a message.
 */
#include "Triangulation/VoraltException.h"

#include "basalt/Reports.h"

void abortVoralt(char const* message) {
  if (message) dbgWarn(__LINE__, "Triangulation\\VoraltTriangle", message);
  throw VoraltException();
}
