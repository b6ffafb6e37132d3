/*
 * Joins the registrations of code links and social sign-in into one call.
 */
#include "features/login/login.h"

#include "features/login/code_link.h"
#include "features/login/social_login.h"

namespace game::login {

void RegisterLogin(ContainerBuilder& builder) {
  RegisterCodeLink(builder);
  RegisterSocialLogin(builder);
}

}  // namespace game::login
