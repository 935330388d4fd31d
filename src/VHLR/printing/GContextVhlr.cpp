#include "VHLR/printing/GContextVhlr.h"

#include "VHLR/printing/GOutputVhlr.h"
#include "VHLR/printing/GProcessorVhlr.h"

GContextVhlr::GContextVhlr(GContext* host) : GContext(host), m_solidLinePattern(new GLinePatternVhlr) {}

GContextVhlr::~GContextVhlr() { deleteLists(); }
