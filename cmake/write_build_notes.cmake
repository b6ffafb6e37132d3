# Writes into FOLDER what the client knows of its build: the branch with the commit, and the number of commits. Runs at
# each build of the client, and nothing is compiled anew for it. Without git the notes of CONTENT hold.
function(ask_git result)
  execute_process(COMMAND git --no-optional-locks ${ARGN} WORKING_DIRECTORY ${CONTENT} OUTPUT_VARIABLE answer
                  OUTPUT_STRIP_TRAILING_WHITESPACE ERROR_QUIET)
  set(${result} "${answer}" PARENT_SCOPE)
endfunction()

ask_git(branch rev-parse --abbrev-ref HEAD)
ask_git(commit describe --always --dirty=+ --abbrev=10 --exclude=*)  # "+" when files have changed since
ask_git(count rev-list --count HEAD)
if(count)
  file(READ ${CONTENT}/DevSettingsAsset.json notes)
  string(JSON notes SET "${notes}" buildInfo _branchName "\"${branch} ${commit}\"")
  string(JSON notes SET "${notes}" buildInfo _buildNumber ${count})
  file(WRITE ${FOLDER}/DevSettingsAsset.json "${notes}\n")
  file(WRITE ${FOLDER}/bundleVersion "${count}\n")
else()
  file(REMOVE_RECURSE ${FOLDER})
endif()
