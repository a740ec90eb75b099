/*
 * Relays the moments of a weapon's use, such as firing and reloading, to the actor that shows it,
 * so that content can react to them. Most moments are a pair: a public reliable multicast carries
 * the call over the network, and a protected native event of similar name is where content
 * answers. Reliable calls on one actor arrive in the order in which they were sent, so an end does
 * not overtake its beginning.
 */
#pragma once

#include "Equipment/KREquipmentChild.h"
#include "KRWeaponChild.generated.h"

/** The third-person actor of a weapon. Content calls the multicasts on the server, and each runs its notification on every machine. */
UCLASS()
class TESSELLARIS_API AKRWeaponChild : public AKREquipmentChild
{
	GENERATED_BODY()

public:
	/* Called on a client, a multicast runs on that client alone. */
	UFUNCTION( NetMulticast, Reliable, BlueprintCallable, Category = "Weapon" )
	void Multicast_NotifyReloadComplete();
	UFUNCTION( NetMulticast, Reliable, BlueprintCallable, Category = "Weapon" )
	void Multicast_NotifyReloading( bool hadAmmoLeft );
	UFUNCTION( NetMulticast, Reliable, BlueprintCallable, Category = "Weapon" )
	void Multicast_NotifyEndSecondaryFire();
	UFUNCTION( NetMulticast, Reliable, BlueprintCallable, Category = "Weapon" )
	void Multicast_NotifyBeginSecondaryFire();
	UFUNCTION( NetMulticast, Reliable, BlueprintCallable, Category = "Weapon" )
	void Multicast_NotifyPrimaryFireExecuted();
	UFUNCTION( NetMulticast, Reliable, BlueprintCallable, Category = "Weapon" )
	void Multicast_NotifyFailedToFire();
	UFUNCTION( NetMulticast, Reliable, BlueprintCallable, Category = "Weapon" )
	void Multicast_NotifyEndPrimaryFire();
	/** Also hides a child that is not loaded. */
	UFUNCTION( NetMulticast, Reliable, BlueprintCallable, Category = "Weapon" )
	void Multicast_NotifySetIsLoaded( bool isLoaded );
	/* Not a network call: it runs only on the machine that calls it. */
	UFUNCTION( BlueprintCallable, Category = "Weapon" )
	void SetIsLoaded( bool isLoaded );

protected:
	/* As a native event, its C++ body belongs in the _Implementation function, which a Blueprint
	   override replaces unless it calls the parent. */
	UFUNCTION( BlueprintNativeEvent, Category = "Weapon" )
	void NotifyReloadComplete();
	UFUNCTION( BlueprintNativeEvent, Category = "Weapon" )
	void NotifyReloading( bool hadAmmoLeft );
	UFUNCTION( BlueprintNativeEvent, Category = "Weapon" )
	void NotifyEndSecondaryFire();
	UFUNCTION( BlueprintNativeEvent, Category = "Weapon" )
	void NotifyBeginSecondaryFire();
	UFUNCTION( BlueprintNativeEvent, Category = "Weapon" )
	void NotifyPrimaryFireExecuted();
	UFUNCTION( BlueprintNativeEvent, Category = "Weapon" )
	void NotifyFailedToFire();
	UFUNCTION( BlueprintNativeEvent, Category = "Weapon" )
	void NotifyEndPrimaryFire();
	/** Nothing here calls this one. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Weapon" )
	void NotifyBeginPrimaryFire();
	UFUNCTION( BlueprintNativeEvent, Category = "Weapon" )
	void NotifySetIsLoaded( bool isLoaded );

	/* Not replicated, so each machine keeps its own value, starting at false. */
	UPROPERTY( BlueprintReadOnly, Category = "Weapon" )
	bool mIsLoaded = false;
};
