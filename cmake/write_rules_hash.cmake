# Writes into OUTPUT the hash of FILES, which lie below FOLDER. It is the same wherever they lie and however their lines
# end.
foreach(file ${FILES})
  file(READ ${FOLDER}/${file} text)
  string(REPLACE "\r\n" "\n" text "${text}")
  string(SHA256 hash "${hash}${text}")
endforeach()
file(CONFIGURE OUTPUT ${OUTPUT} CONTENT "#include \"battle/online/rules_hash.h\"

const char* game::online::RulesHash() { return \"${hash}\"; }
")
