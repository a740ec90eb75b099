#pragma once

#include "GameFramework/Actor.h"
#include "KRCrashSiteDebrisItemBox.generated.h"

class UBoxComponent;

/** Marks an area for loot while a level is designed. It does nothing in the game. */
UCLASS()
class TESSELLARIS_API AKRCrashSiteDebrisItemBox : public AActor
{
	GENERATED_BODY()

public:
	AKRCrashSiteDebrisItemBox();

protected:
	UPROPERTY( VisibleAnywhere, Category = "Crash Site" )
	TObjectPtr<UBoxComponent> mBoxComponent;
};
