/*
 * Passes the header variables through the field list in the order in which the file holds them.
 * The same calls read or write, depending on whether `f` is a reader or a writer, and the release
 * decides which of them take place. Nothing in the file labels a value, so a call left out, added,
 * moved or given another width shifts all that follows in its stream. Values without a variable go
 * through Unused for that reason: they keep the streams in step.
 */
#include "kit/database/OdDbRecords.h"
#include "kit/dwg/OdDwgHeader.h"

namespace {

// What the format holds beyond the variables that drawings know: fixed values, or ones of no use
// here.
struct Unused {
  OdDwgFields& f;
  // The argument is a copy: writing stores the default, reading overwrites the copy and drops it.
  void bit(bool v = false) { f.flag(0, v); }
  void byte(int v = 0) { f.byte(0, v); }
  void int16(int v = 0) { f.int16(0, v); }
  void int32(int v = 0) { f.int32(0, v); }
  void real(double v = 0) { f.OdDbFields::real(0, v); }
  void text(const char* v = "") {
    OdString s(v);
    f.text(0, s);
  }
  void ref(OdDbFields::Ref kind = OdDbFields::kHardPointer) {
    // Null, so writing stores a reference to nothing. Reading must still take it, or the next
    // reference would get the wrong handle.
    OdDbObjectId id;
    f.ref(0, id, kind);
  }
};

// These helpers take pointers because an initializer list can't hold references. The order in the
// braces is the order in the file.
void flags(OdDwgFields& f, std::initializer_list<bool*> all) {
  for (bool* v : all) f.flag(0, *v);
}
void shorts(OdDwgFields& f, std::initializer_list<int*> all) {
  for (int* v : all) f.int16(0, *v);
}
void chars(OdDwgFields& f, std::initializer_list<int*> all) {
  for (int* v : all) f.byte(0, *v);
}
void reals(OdDwgFields& f, std::initializer_list<double*> all) {
  for (double* v : all) f.real(0, *v);
}
void refs(OdDwgFields& f, std::initializer_list<OdDbObjectId*> all,
          OdDbFields::Ref kind = OdDbFields::kHardPointer) {
  for (OdDbObjectId* v : all) f.ref(0, *v, kind);
}
void points(OdDwgFields& f, std::initializer_list<OdGePoint3d*> all) {
  for (OdGePoint3d* v : all) f.point(0, *v);
}

// One number for several variables.
void packedFlags(OdDwgFields& f, OdDbHeader& h) {
  // Bits 0 to 4 hold the index of the line weight, 5 and 6 ENDCAPS, 7 and 8 JOINSTYLE; bits 9 and
  // 10 are set when LWDISPLAY and XEDIT are off. ENDCAPS and JOINSTYLE must lie within 0 to 3, or
  // they spill into their neighbours. With ENDCAPS 2, LWDISPLAY off, XEDIT on and the rest zero,
  // the number is 0x40 + 0x200 = 0x240.
  int packed = OdDb::lineWeightIndex(h.CELWEIGHT) | h.ENDCAPS << 5 | h.JOINSTYLE << 7 |
               !h.LWDISPLAY << 9 | !h.XEDIT << 10 | h.EXTNAMES << 11 | h.PSTYLEMODE << 13 |
               h.OLESTARTUP << 14;
  f.int32(0, packed);
  // In a read the number built above has been replaced by the one from the file, and is now taken
  // apart.
  if (!f.reading()) return;
  h.CELWEIGHT = OdDb::lineWeightAt(packed & 31);
  // The shift binds tighter than the mask: 0x240 >> 5 is 18, and 18 & 3 gives back 2.
  h.ENDCAPS = packed >> 5 & 3;
  h.JOINSTYLE = packed >> 7 & 3;
  h.LWDISPLAY = !(packed & 0x200);
  h.XEDIT = !(packed & 0x400);
  h.EXTNAMES = packed & 0x800;
  h.PSTYLEMODE = packed & 0x2000;
  h.OLESTARTUP = packed & 0x4000;
}

}  // namespace

void odDwgHeaderFields(OdDwgFields& f, OdDbHeader& h, OdDwgRoots& roots) {
  const bool r2000 = f.since(OdDb::kR2000), r2004 = f.since(OdDb::kR2004),
             r2007 = f.since(OdDb::kR2007);
  Unused unused{f};
  if (f.since(OdDb::kR2013)) {
    // Written as zero; what a file has here is read and dropped.
    int64_t required = 0;
    f.int64(0, required);
  }
  unused.real(412148564080.0), unused.real(1), unused.real(1), unused.real(1);
  for (const char* unit : {"m", "", "", ""}) unused.text(unit);
  unused.int32(24), unused.int32(0);
  if (!r2000) unused.int16();
  if (!r2004) unused.ref();  // the current viewport's header
  flags(f, {&h.DIMASO, &h.DIMSHO});
  if (!r2000) unused.bit();
  flags(f, {&h.PLINEGEN, &h.ORTHOMODE, &h.REGENMODE, &h.FILLMODE, &h.QTEXTMODE, &h.PSLTSCALE,
            &h.LIMCHECK});
  // Present in all releases but 2000, hence the odd condition.
  if (!r2000 || r2004) unused.bit();
  flags(f, {&h.USRTIMER, &h.SKPOLY, &h.ANGDIR, &h.SPLFRAME});
  if (!r2000) unused.bit(true), unused.bit();  // attributes are asked for, without a dialog
  flags(f, {&h.MIRRTEXT, &h.WORLDVIEW});
  if (!r2000) unused.bit();
  flags(f, {&h.TILEMODE, &h.PLIMCHECK, &h.VISRETAIN});
  if (!r2000) unused.bit(true);  // what is made into something else is removed
  flags(f, {&h.DISPSILH, &h.PELLIPSE});
  f.int16(0, h.PROXYGRAPHICS);
  if (!r2000) unused.int16(2);
  shorts(f, {&h.TREEDEPTH, &h.LUNITS, &h.LUPREC, &h.AUNITS, &h.AUPREC});
  if (!r2000) unused.int16();
  f.int16(0, h.ATTMODE);
  if (!r2000) unused.int16(1);
  f.int16(0, h.PDMODE);
  if (!r2000) unused.int16(1);
  if (r2004) unused.int32(), unused.int32(), unused.int32();
  shorts(f, {&h.USERI1, &h.USERI2, &h.USERI3, &h.USERI4, &h.USERI5, &h.SPLINESEGS, &h.SURFU,
             &h.SURFV, &h.SURFTYPE, &h.SURFTAB1, &h.SURFTAB2, &h.SPLINETYPE, &h.SHADEDGE,
             &h.SHADEDIF, &h.UNITMODE, &h.MAXACTVP});
  shorts(f, {&h.ISOLINES, &h.CMLJUST, &h.TEXTQLTY});
  reals(f, {&h.LTSCALE, &h.TEXTSIZE, &h.TRACEWID, &h.SKETCHINC, &h.FILLETRAD, &h.THICKNESS,
            &h.ANGBASE, &h.PDSIZE, &h.PLINEWID, &h.USERR1, &h.USERR2, &h.USERR3, &h.USERR4,
            &h.USERR5, &h.CHAMFERA, &h.CHAMFERB, &h.CHAMFERC, &h.CHAMFERD});
  reals(f, {&h.FACETRES, &h.CMLSCALE, &h.CELTSCALE});
  f.text(0, h.MENU);
  f.days(h.TDCREATE), f.days(h.TDUPDATE);
  if (r2004) unused.int32(), unused.int32(), unused.int32();
  f.days(h.TDINDWG), f.days(h.TDUSRTIMER);
  f.color(0, h.CECOLOR);
  // It is no reference to resolve, so it stays among the numbers even where references have a
  // stream of their own.
  f.plainHandle(roots.seed);
  refs(f, {&h.CLAYER, &h.TEXTSTYLE, &h.CELTYPE});
  // Kept out of the lists around it because only files since 2007 have it, between CELTYPE and
  // DIMSTYLE.
  if (r2007) f.ref(0, h.CMATERIAL, OdDbFields::kHardPointer);
  refs(f, {&h.DIMSTYLE, &h.CMLSTYLE});
  if (r2000) f.real(0, h.PSVPSCALE);

  // The same run of fields comes twice, first for the variables that begin with P, then from
  // INSBASE on for their counterparts. A change to one run most likely concerns the other.
  points(f, {&h.PINSBASE, &h.PEXTMIN, &h.PEXTMAX});
  f.rawPoint2d(0, h.PLIMMIN), f.rawPoint2d(0, h.PLIMMAX);
  f.real(0, h.PELEVATION);
  points(f, {&h.PUCSORG, &h.PUCSXDIR, &h.PUCSYDIR});
  f.ref(0, h.PUCSNAME, OdDbFields::kHardPointer);
  // Orthographic views, with the six origins from top to back, came with 2000; before that a UCS
  // ends with its name.
  if (r2000) {
    f.ref(0, h.PUCSORTHOREF, OdDbFields::kHardPointer);
    f.int16(0, h.PUCSORTHOVIEW);
    f.ref(0, h.PUCSBASE, OdDbFields::kHardPointer);
    points(f, {&h.PUCSORGTOP, &h.PUCSORGBOTTOM, &h.PUCSORGLEFT, &h.PUCSORGRIGHT, &h.PUCSORGFRONT,
               &h.PUCSORGBACK});
  }
  points(f, {&h.INSBASE, &h.EXTMIN, &h.EXTMAX});
  f.rawPoint2d(0, h.LIMMIN), f.rawPoint2d(0, h.LIMMAX);
  f.real(0, h.ELEVATION);
  points(f, {&h.UCSORG, &h.UCSXDIR, &h.UCSYDIR});
  f.ref(0, h.UCSNAME, OdDbFields::kHardPointer);
  if (r2000) {
    f.ref(0, h.UCSORTHOREF, OdDbFields::kHardPointer);
    f.int16(0, h.UCSORTHOVIEW);
    f.ref(0, h.UCSBASE, OdDbFields::kHardPointer);
    points(f, {&h.UCSORGTOP, &h.UCSORGBOTTOM, &h.UCSORGLEFT, &h.UCSORGRIGHT, &h.UCSORGFRONT,
               &h.UCSORGBACK});
  }
  // The dimension variables have their place exactly here, between the last UCS field and the
  // tables.
  odDbDimVarFields(f, h);

  // Goes by index, so the order of OdDbFields::Table is at the same time the order in the file.
  // Tables and named objects are owned, while the groups and multiline styles are merely pointed
  // to; the writer passes that kind on, the reader ignores it.
  for (OdDbObjectId& table : roots.tables) f.ref(0, table, OdDbFields::kHardOwner);
  if (!r2004) f.ref(0, roots.viewportHeaders, OdDbFields::kHardOwner);
  refs(f, {&roots.groups, &roots.multilineStyles});
  f.ref(0, roots.namedObjects, OdDbFields::kHardOwner);
  if (r2000) {
    unused.int16(1), unused.int16(70);  // stacked text
    f.text(0, h.HYPERLINKBASE), f.text(0, h.STYLESHEET);
    refs(f, {&roots.layouts, &roots.plotSettings, &roots.plotStyles});
    if (r2004) refs(f, {&roots.materials, &roots.colors});
    if (r2007) f.ref(0, roots.visualStyles, OdDbFields::kHardPointer);
    if (f.since(OdDb::kR2013)) unused.ref();
    // Stands between references and numbers of its own width; the variables packed in it must not
    // be passed again one by one.
    packedFlags(f, h);
    shorts(f, {&h.INSUNITS, &h.CEPSNTYPE});
    // Depends on the value passed just before. In a read CEPSNTYPE must already come from the
    // file, so this test can't move above that line.
    if (h.CEPSNTYPE == 3) unused.ref();
    f.text(0, h.FINGERPRINTGUID), f.text(0, h.VERSIONGUID);
  }
  if (r2004) {
    // Bytes, then two 16-bit colours, then bytes again: the lists can't be merged by type without
    // changing the layout.
    chars(f, {&h.SORTENTS, &h.INDEXCTL, &h.HIDETEXT, &h.XCLIPFRAME, &h.DIMASSOC, &h.HALOGAP});
    shorts(f, {&h.OBSCOLOR, &h.INTERSECTIONCOLOR});
    chars(f, {&h.OBSLTYPE, &h.INTERSECTIONDISPLAY});
    f.text(0, h.PROJECTNAME);
  }
  refs(f,
       {&roots.paperSpace, &roots.modelSpace, &roots.byLayer, &roots.byBlock, &roots.continuous});
  if (r2007) {
    f.flag(0, h.CAMERADISPLAY);
    unused.int32(), unused.int32(10), unused.real(1);
    reals(f, {&h.STEPSPERSEC, &h.STEPSIZE, &h._3DDWFPREC, &h.LENSLENGTH, &h.CAMERAHEIGHT});
    chars(f, {&h.SOLIDHIST, &h.SHOWHIST});
    reals(f, {&h.PSOLWIDTH, &h.PSOLHEIGHT, &h.LOFTANG1, &h.LOFTANG2, &h.LOFTMAG1, &h.LOFTMAG2});
    f.int16(0, h.LOFTPARAM);
    f.byte(0, h.LOFTNORMALS);
    reals(f, {&h.LATITUDE, &h.LONGITUDE, &h.NORTHDIRECTION});
    f.int32(0, h.TIMEZONE);
    chars(f, {&h.LIGHTGLYPHDISPLAY, &h.TILEMODELIGHTSYNCH, &h.DWFFRAME, &h.DGNFRAME});
    f.flag(0, h.REALWORLDSCALE);
    f.color(0, h.INTERFERECOLOR);
    refs(f, {&h.INTERFEREOBJVS, &h.INTERFEREVPVS});
    unused.ref();
    f.byte(0, h.CSHADOW);
    f.real(0, h.SHADOWPLANELOCATION);
  }
  // R13 has none of these. From 2007 on they follow the references instead, and odWriteDwgHeader
  // adds them there.
  if (f.since(OdDb::kR14) && !r2007)
    for (int i = 0; i < 4; ++i) unused.int16();
}
