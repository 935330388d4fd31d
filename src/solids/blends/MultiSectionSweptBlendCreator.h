// Lofts, and other blends through several profiles, from the host's input to a checked body.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CreateSweptSolidOptions;
class CurveLoop;
class DegenLoopAndGeomGen;
class GCurve;
class GLine;
class Geometry;
class Transport;
class VtxConnections;

// All that is given must outlive the creator. Open profiles may be reversed, and the parameters overwritten.
class MultiSectionSweptBlendCreator {
 public:
  MultiSectionSweptBlendCreator(OwnerArr<CurveLoop>& profiles, GCurve const* path, Arr<double>& params,
                                Geometry* geometry, CreateSweptSolidOptions const* options);
  ~MultiSectionSweptBlendCreator();
  MultiSectionSweptBlendCreator(MultiSectionSweptBlendCreator const&) = delete;
  MultiSectionSweptBlendCreator& operator=(MultiSectionSweptBlendCreator const&) = delete;

  bool isConstructedOk() const { return m_constructedOk; }
  Err computeMSSB(bool recomputeParamsForLinearPath, bool checkSolidOrVoidOrientation);

  // A straight path for profiles that have none, and where they stand on it.
  static Err createArtificialPathForLoft(OwnerArr<CurveLoop> const& profiles, Owner<GLine>& path, bool locked,
                                         Arr<double>* params);
  // For open profiles. Those that run against the one before them are reversed, and listed.
  static Err createSurfacingVertexMapping(GCurve const* path, Transport const& transport, OwnerArr<CurveLoop>& profiles,
                                          Arr<double>& params, OwnerArr<VtxConnections>* out,
                                          Arr<int>& reversedProfiles);

 private:
  Err computeAdjustedProfileLoops();
  Err computeVtxConnections();
  Err setVtxConnections(OwnerArr<VtxConnections> const* pVtxConnectionsInput);
  Arr<CurveLoop const*> const* getAdjustedProfileLoops() const { return &m_adjustedProfileLoops; }
  Transport const* getComputedTransport() const { return m_pTransport.get(); }
  bool isClosedToOpenLoopBlend() const { return m_isClosedToOpenLoopBlend; }
  bool isSurfacing() const { return m_isSurfacing; }
  void obtainSEProfileIsDegenRepOfOpenLoop(bool out[2]) const;

  OwnerArr<CurveLoop>* m_pProfiles;
  GCurve const* m_pPath;
  Arr<double>* m_pParams;
  OwnerArr<VtxConnections> const* m_pVtxConnectionsInput = nullptr;
  Geometry* m_pGeometry;
  CreateSweptSolidOptions const* m_pOptions;
  Arr<CurveLoop const*> m_adjustedProfileLoops;  // an open end of a closed blend as a loop that runs along it and back
  bool m_isSurfacing = false;                    // all profiles are open
  bool m_isClosedToOpenLoopBlend = false;
  Owner<DegenLoopAndGeomGen> m_pStartDegenLoop;
  Owner<DegenLoopAndGeomGen> m_pEndDegenLoop;
  bool m_SEProfileIsDegenRepOfOpenLoop[2] = {false, false};  // the first profile, the last
  Owner<Transport> m_pTransport;
  OwnerArr<VtxConnections> m_vtxConnections;
  bool m_constructedOk = false;
};

// A solid through closed profiles, or a surface through open ones, along a straight path of its own.
Err computeLoftGeometry(OwnerArr<CurveLoop>& profiles, Geometry* geometry, CreateSweptSolidOptions const* options);
