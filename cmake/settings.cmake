# What differs between installations. The defaults lie under the reserved domain .test, so that a build
# without settings of its own never calls a real site.
set(VELMOR_SERVICE_HOST "app.velmor.test" CACHE STRING "Host of the service's web application")
set(VELMOR_SERVICE_DOMAIN "velmor.test" CACHE STRING "Domain below which the service's content hosts lie")
set(VELMOR_DOCUMENT_STORE "documents.storage.test" CACHE STRING
  "Host that keeps the documents of cases; MobileConfiguration.json must list it too")
set(VELMOR_RENDER_STORE "renders.storage.test" CACHE STRING "The same for documents that the service has rendered")
set(VELMOR_OBJECT_STORE_DOMAIN "storage.test" CACHE STRING
  "Domain of the object store; the archives of web builds lie at BUCKET.s3.REGION and this domain")
set(VELMOR_RESEARCH_HOST "www.research-site.test" CACHE STRING "Host of the outside legal research website")
set(VELMOR_WEBSITE_HOST "www.velmor.test" CACHE STRING "Host of the service's public website, with its legal pages")
set(VELMOR_SUBSCRIPTIONS_PAGE "https://apps.apple.test/account/subscriptions" CACHE STRING
  "Page on which people change what they have bought through Apple")
set(VELMOR_PRIVACY_ADDRESS "privacy@velmor.test" CACHE STRING "Where people write about their data")
set(VELMOR_BILLING_ADDRESS "billing@velmor.test" CACHE STRING "Where people write about payments")
set(VELMOR_SUPPORT_ADDRESS "support@velmor.test" CACHE STRING "Where people write for help")
set(VELMOR_IDENTITY_ENDPOINT "cognito-idp.{region}.identity.test" CACHE STRING
  "Host of the identity provider's user pools; {region} stands for the pool's region")
set(VELMOR_IDENTITY_POOL_ENDPOINT "cognito-identity.{region}.identity.test" CACHE STRING
  "Host of its identity pools, in the same form")
# It holds index.html and all that this loads, by addresses that begin at the folder, such as /assets/app.js. Packing adds
# /assets/service.js, which names the service's address, and the script for the research site.
set(VELMOR_WEB_APPLICATION ${PROJECT_SOURCE_DIR}/web CACHE PATH "Folder of the web application that ships inside")
set(VELMOR_BUILD_NUMBER "1" CACHE STRING "Number of this build, growing with every release")

configure_file(cmake/build_settings.h.in ${PROJECT_BINARY_DIR}/settings/core/build_settings.h @ONLY)
add_library(velmor-settings INTERFACE)
target_include_directories(velmor-settings INTERFACE ${PROJECT_BINARY_DIR}/settings)

# Where tests and measurements find the checkout and its build. Only who includes it is compiled anew elsewhere.
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/settings/places.h CONTENT
"#pragma once
#define VELMOR_SOURCE \"@PROJECT_SOURCE_DIR@\"
#define VELMOR_BUILD \"@PROJECT_BINARY_DIR@\"
" @ONLY)
