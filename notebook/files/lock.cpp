// A locked notebook opens without a password, but is stored scrambled and cannot be copied from.
#include "notebook/files/files.h"
#include "notebook/format/record_text.h"
#include "notebook/notebook_calls.h"
#include "platform/desktop/system.h"
#include "portable/runtime/error.h"

namespace {

constexpr int kDigestRounds = 100'000;

NotebookLock NewLock(const std::string& password) {
  std::uint32_t random = 0;
  for (const unsigned char byte : platform::RandomBytes(sizeof random)) random = random << 8 | byte;
  const std::string salt = platform::RandomBytes(NotebookLock::kSaltBytes);
  return {1 + int(random % kGreatestLockKey), salt,
          platform::PasswordDigest(password, salt, kDigestRounds)};
}

void ChangeLock(PasswordRequest request) {
  if (!gCurrentNotebook || gCurrentNotebook->isLocked() == (request == PasswordRequest::Lock))
    return;
  NotebookLock& lock = gCurrentNotebook->lock;
  const std::optional<Passwords> typed = gNotebookCalls.askPasswords(request);
  if (!typed) return;
  if (request != PasswordRequest::Lock &&
      platform::PasswordDigest(typed->old, lock.salt, kDigestRounds) != lock.digest)
    oRaiseError(Message::WrongPassword);
  if (request != PasswordRequest::Unlock &&
      (typed->fresh.empty() || typed->fresh != typed->repeated))
    oRaiseError(Message::PasswordsDiffer);

  lock = request == PasswordRequest::Unlock ? NotebookLock{} : NewLock(typed->fresh);
  SetNotebookDirty();
  UpdateNotebookMenus();
}

}  // namespace

void LockNotebook() { ChangeLock(PasswordRequest::Lock); }

void ChangeNotebookPassword() { ChangeLock(PasswordRequest::Change); }

void UnlockNotebook() { ChangeLock(PasswordRequest::Unlock); }

void RequireUnlockedNotebook(const Notebook* notebook) {
  if (!notebook) notebook = gCurrentNotebook;
  if (notebook && notebook->isLocked()) oRaiseError(Message::NotebookLocked);
}
