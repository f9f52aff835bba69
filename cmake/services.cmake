# The addresses of outside services. Nothing is sent anywhere until a builder sets them, e.g.
#
#     cmake --preset release -DKARTIX_PORTAL_URL=https://maps.my-town.org/portal
#
# Code that links `service_addresses` finds each in "service_addresses.h", under its name in lower
# case: KARTIX_PORTAL_URL is ServiceAddresses::portal_url.

function(kartix_service_address name default purpose)
    set(KARTIX_${name} "${default}" CACHE STRING "${purpose}")
    string(COMPARE NOTEQUAL "${KARTIX_${name}}" "${default}" is_named)
    set(KARTIX_HAS_${name} ${is_named} PARENT_SCOPE) # whether the builder has named one
    string(TOLOWER ${name} constant)
    string(APPEND service_addresses "// ${purpose}\ninline constexpr char ${constant}[] = R\"(${KARTIX_${name}})\";\n")
    set(service_addresses "${service_addresses}" PARENT_SCOPE)
endfunction()

kartix_service_address(PORTAL_URL "" "The portal of apps that name none")
kartix_service_address(PORTAL_DOMAIN "" "What the host names of that portal and its services end in")
kartix_service_address(SYSTEM_PROXY_QUERY_URL "https://www.kartix.example"
    "The address for which the system is asked to name a proxy; never contacted")
kartix_service_address(RUNTIME_REFERER "razovivaridi" "The referer to which the runtime has its tokens bound")
kartix_service_address(OPEN_STREET_MAP_SERVERS
    "https://a.tile.openstreetmap.org https://b.tile.openstreetmap.org https://c.tile.openstreetmap.org"
    "The tile servers of an OpenStreetMap layer that names none, with blanks between them")
kartix_service_address(SYSLOG_SD_ID "" "The SD-ID (name@enterprise number) of syslog messages")
kartix_service_address(TILE_SERVICES_URL "https://tiles.kartix.example"
    "The server of the Qt Location provider's built-in tile services, and of a web map's default base map")
kartix_service_address(WEB_MAP_TILE_HOSTS "https://tiles#.kartix.example"
    "The four servers of a web map's OpenStreetMap base map; # stands for 1 to 4")
kartix_service_address(GEOCODER_URL "https://geocode.kartix.example"
    "The server that the provider and web maps ask for addresses")
kartix_service_address(ROUTER_URL "https://route.kartix.example" "The server that the provider asks for routes")

file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/generated/service_addresses.h @ONLY
    CONTENT "#pragma once\n\nnamespace ServiceAddresses {\n@service_addresses@}\n")
add_library(service_addresses INTERFACE)
target_include_directories(service_addresses INTERFACE ${CMAKE_BINARY_DIR}/generated)
