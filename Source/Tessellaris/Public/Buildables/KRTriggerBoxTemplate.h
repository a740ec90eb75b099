#pragma once

#include "Components/BoxComponent.h"
#include "KRTriggerBoxTemplate.generated.h"

/** A trigger box in a decoration template. A building creates its own copy only while a player is near. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRTriggerBoxTemplate : public UBoxComponent
{
	GENERATED_BODY()
};
