#pragma once

// Geographic positions as text, and back. All functions are reentrant and heed no locale.
//
// Points are {longitude, latitude} in the angular unit of `gcs`, on its spheroid and counted from
// its prime meridian; a null `gcs` stands for WGS 84 in degrees. So are texts in degrees, but the
// zones and squares of the grids count from Greenwich whatever the system. Each function returns
// how many of its `n` items it converted, and 0 for a null array.
//
// Writers fill the caller's buffers, of the sizes below, and skip null ones. They bring longitudes
// into ±180° and clamp latitudes. A point that is not finite or lies outside the notation's grid
// gets an empty text. Readers leave {NaN, NaN} for a text that is null or cannot be read.

struct pe_object_t;

// With the terminator.
inline constexpr int PE_DEGREES_BUFFER_SIZE = 55;
inline constexpr int PE_GARS_BUFFER_SIZE = 8;
inline constexpr int PE_GEOREF_BUFFER_SIZE = 23;
inline constexpr int PE_MGRS_BUFFER_SIZE = 34; // 25 without the datum note
inline constexpr int PE_UTM_BUFFER_SIZE = 19;

// "45.50N 120.25W", "45 30.00N 120 15.00W" and "45 30 15.00N 120 15 30.00W", rounded to `precision`
// decimals, 0 to 16.
int pe_geog_to_dd(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                  char* const* strings);
int pe_geog_to_ddm(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                   char* const* strings);
int pe_geog_to_dms(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                   char* const* strings);

// One reader under three names, for all these forms and most that people type, latitude first:
// "45.5, -120.25", "N45 30 W120 15", "45*30'15N 120*15'30W", "4530.25N 12015.5W". Texts are
// Latin-1. Longitudes up to ±360° come back as they are. What contradicts itself, "-45N" or 75
// minutes, cannot be read, nor what means another place with a decimal comma, "45N 7,5E".
int pe_dms_to_geog(const pe_object_t* gcs, int n, const char* const* strings, double (*points)[2]);
inline constexpr auto& pe_ddm_to_geog = pe_dms_to_geog;
inline constexpr auto& pe_dd_to_geog = pe_dms_to_geog;

// The Global Area Reference System: "361HN37" is a cell of 5′, "361HN3" of 15′ and "361HN" of 30′.
inline constexpr int PE_GARS_LOWER_LEFT = 0;
inline constexpr int PE_GARS_CENTER = 1;

int pe_geog_to_gars(const pe_object_t* gcs, int n, const double (*points)[2], char* const* strings);
int pe_gars_to_geog(const pe_object_t* gcs, int n, const char* const* strings, int mode,
                    double (*points)[2]);

// The World Geographic Reference System: "NGAA0000". `precision`, 2 to 9, counts the digits of each
// coordinate's minutes. Rounding never leaves the one-degree square: it stops at 59.9….
int pe_geog_to_georef(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                      int round, char* const* strings);
int pe_georef_to_geog(const pe_object_t* gcs, int n, const char* const* strings,
                      double (*points)[2]);

// The Military Grid Reference System (NGA.STND.0037), polar caps included: "18SUJ2338308450".
// `precision`, 0 to 8, counts the digits of each coordinate; 5 are metres. Readers return the
// south-west corner of the cell. Without a lettering flag the datum decides, and without `gcs` the
// lettering is the standard one whatever the flags.
inline constexpr int PE_MGRS_STANDARD_LETTERS = 0x100;
inline constexpr int PE_MGRS_OLD_LETTERS = 0x200;
inline constexpr int PE_MGRS_180_IN_ZONE_1 = 0x1000;
inline constexpr int PE_MGRS_DATUM_NOTE = 0x4000; // " (NAD 27)", for a system with 1927 in its name
inline constexpr int PE_MGRS_SPACES = 0x8000;

int pe_geog_to_mgrs_extended(const pe_object_t* gcs, int n, const double (*points)[2],
                             int precision, int round, int mode, char* const* strings);
int pe_mgrs_to_geog_extended(const pe_object_t* gcs, int n, const char* const* strings, int mode,
                             double (*points)[2]);

// With the standard lettering.
int pe_geog_to_mgrs(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                    int round, char* const* strings);
int pe_mgrs_to_geog(const pe_object_t* gcs, int n, const char* const* strings, double (*points)[2]);

// The United States National Grid: the same with the datum note.
int pe_geog_to_usng(const pe_object_t* gcs, int n, const double (*points)[2], int precision,
                    int round, int spaces, char* const* strings);
int pe_usng_to_geog(const pe_object_t* gcs, int n, const char* const* strings, double (*points)[2]);

// The lettering and zone flags of `mode`, which may also be one of the older numbers: 1, 2 and 9
// for standard, old and automatic lettering; 11, 12 and 10 for the same with 180° in zone 1.
int pe_mgrs_mode_fix(int mode);

// Whether `mode` means the old lettering on this datum, and whether that is because the datum is
// one of those on Clarke's spheroid of 1866.
void pe_mgrs_mode(const pe_object_t* datum, const pe_object_t* spheroid, int mode, int* old_letters,
                  int* clarke1866);

// Zone, latitude band and whole metres, from 80° S to 84° N: "33T 500000 4649776". The reader also
// takes "500000.5, 4649776.2, 33T", and an N for the hemisphere, but no place outside its band.
inline constexpr int PE_UTM_SPACES = 0x1;
inline constexpr int PE_UTM_HEMISPHERE_LETTERS = 0x2; // N or S in place of the band

int pe_geog_to_utm(const pe_object_t* gcs, int n, const double (*points)[2], int mode,
                   char* const* strings);
int pe_utm_to_geog(const pe_object_t* gcs, int n, const char* const* strings, int mode,
                   double (*points)[2]);

// The notations that pe_notation_convert accepts, and its options.
inline constexpr int PE_NOTATION_MGRS = 0x100;
inline constexpr int PE_NOTATION_USNG = 0x200;
inline constexpr int PE_NOTATION_UTM = 0x400;
inline constexpr int PE_NOTATION_GEOREF = 0x800;
inline constexpr int PE_NOTATION_GARS = 0x1000;
inline constexpr int PE_NOTATION_DEGREES = 0x2000;
inline constexpr int PE_NOTATION_PACKED_DEGREES = 0x4000; // DD.MMSSss; only without the one above
inline constexpr int PE_NOTATION_MGRS_STANDARD_LETTERS = 0x1;
inline constexpr int PE_NOTATION_MGRS_OLD_LETTERS = 0x2;
inline constexpr int PE_NOTATION_UTM_HEMISPHERE_LETTERS = 0x4;
inline constexpr int PE_NOTATION_GARS_CENTER = 0x8;
inline constexpr int PE_NOTATION_DEFAULT = PE_NOTATION_MGRS | PE_NOTATION_UTM | PE_NOTATION_GEOREF |
                                           PE_NOTATION_GARS | PE_NOTATION_DEGREES;

// Reads each text in the notation that it looks like, if that is accepted. `mode` 0 is the default.
// A non-zero entry of `modes` says which notations its text may be; options always come from
// `mode`. `statuses` receives 0 or -1 for each text. Both arrays may be null.
int pe_notation_convert(const pe_object_t* gcs, int mode, int n, const char* const* strings,
                        const int* modes, double (*points)[2], int* statuses);
