#pragma once

#include "GameFramework/Info.h"
#include "KRAdminInterface.generated.h"

/** The actor through which an administrator's client sends requests to the server. */
UCLASS()
class TESSELLARIS_API AKRAdminInterface : public AInfo
{
	GENERATED_BODY()

public:
	// TODO(Server): the requests.
	AKRAdminInterface();
};
