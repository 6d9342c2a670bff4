# Writes the version of the rooms' headers, as the linker wants it and for the program. A file whose text is the same stays
# untouched, and so does all that was built of it.
file(GLOB_RECURSE headers ${SOURCE}/*.h)
set(all "")
foreach(header ${headers})
  file(SHA256 ${header} hash)
  string(APPEND all ${hash})
endforeach()
string(SHA256 version "${all}")
string(SUBSTRING ${version} 0 16 version)
file(CONFIGURE OUTPUT ${OUTPUT}.map CONTENT "cement_${version} { global: *; };\n")
file(CONFIGURE OUTPUT ${OUTPUT}.cpp CONTENT "extern const char* const RoomVersion = \"cement_${version}\";\n")
