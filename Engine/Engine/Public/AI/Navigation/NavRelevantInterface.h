#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "NavRelevantInterface.generated.h"

struct FNavigationRelevantData;

UINTERFACE(meta=(CannotImplementInterfaceInBlueprint))
class ENGINE_API UNavRelevantInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by actors that change the navigable ground around them. The navigation system knows such an actor while its components are registered. */
class ENGINE_API INavRelevantInterface
{
	GENERATED_BODY()

public:
	virtual void GetNavigationData(FNavigationRelevantData& Data) const {}
	/** Returns the box outside of which the actor changes nothing. */
	virtual FBox GetNavigationBounds() const = 0;
	virtual bool IsNavigationRelevant() const { return true; }
};
