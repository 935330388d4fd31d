// How the host loads and registers the module.
#include "basalt/Threads.h"

// Constant data: it stands before any start-up code runs.
static constinit DllStatics s_statics{"Morfbase", {0}};

extern "C" int DllMain(void* module, unsigned reason, void* /*reserved*/) {
  return DllStatics::DllMainFunc(s_statics, module, reason);
}

extern "C" void InitMorfbaseDLL() { DllStatics::makeNewLinkLibrary(s_statics); }
