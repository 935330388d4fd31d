#include "history/GeomGeneratorData.h"

#include "basalt/diagnostics/Reports.h"
#include "history/GeomTable.h"

static char const A_SOURCE[] = "GeomGeneratorData";
static char const UNEXPECTED[] = "Unexpected usage of class GeomGeneratorData ";

A_CLASS(GeomGeneratorData, ADDTable{8, 1, {A_FIELD(GeomGeneratorData, m_nNextTag)}})

GeomTable const& GeomGeneratorData::getGeomTable() const { return A_FAIL(GeomTable::getNone(), 8, UNEXPECTED); }

GeomTable* GeomGeneratorData::getGeomTableForWrite() { return A_FAIL(nullptr, 8, UNEXPECTED); }
