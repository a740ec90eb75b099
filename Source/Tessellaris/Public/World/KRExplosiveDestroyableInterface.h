#pragma once

#include "CoreMinimal.h"
#include "UObject/Interface.h"
#include "KRExplosiveDestroyableInterface.generated.h"

class UParticleSystem;

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRExplosiveDestroyableInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by actors that a destructive projectile destroys. The functions are called on the server and on clients, in this order. */
class TESSELLARIS_API IKRExplosiveDestroyableInterface
{
	GENERATED_BODY()

public:
	/** Tells the actor what destroys it, and where that is. */
	UFUNCTION( BlueprintNativeEvent, Category = "Destruction" )
	void SetDestructionInfo( AActor* dmgCauser, FVector location );
	virtual void SetDestructionInfo_Implementation( AActor* dmgCauser, FVector location ) {}

	/** Returns the effect that is spawned in place of the actor, or null. */
	UFUNCTION( BlueprintNativeEvent, Category = "Destruction" )
	UParticleSystem* GetExplosiveDestroyEffect();
	virtual UParticleSystem* GetExplosiveDestroyEffect_Implementation() { return nullptr; }

	/** Called just before the actor is destroyed. Nothing reads the result. */
	UFUNCTION( BlueprintNativeEvent, Category = "Destruction" )
	bool NotifyExploded();
	virtual bool NotifyExploded_Implementation() { return false; }
};
