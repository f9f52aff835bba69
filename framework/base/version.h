/*
 * Holds the version text that Velmora::version hands to scripts.
 */
#pragma once

inline constexpr char velmoraVersion[] = "1.2.15";
