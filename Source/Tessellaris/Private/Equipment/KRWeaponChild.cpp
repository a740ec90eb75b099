/*
 * Forwards weapon events from the server to the clients: each multicast calls one notify, whose
 * body here is empty, so it has no effect until a subclass overrides it. SetIsLoaded also stores
 * its flag, and its multicast hides the actor while it is not loaded.
 */
#include "Equipment/KRWeaponChild.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWeaponChild )

void AKRWeaponChild::SetIsLoaded( bool isLoaded )
{
	mIsLoaded = isLoaded;
	// A multicast reaches the clients only if the server calls it; called on a client, it runs
	// just there. It passes the value to the notify and the visibility, but does not write
	// mIsLoaded on the receiving machines.
	Multicast_NotifySetIsLoaded( isLoaded );
}

void AKRWeaponChild::Multicast_NotifySetIsLoaded_Implementation( bool isLoaded )
{
	NotifySetIsLoaded( isLoaded );
	SetActorHiddenInGame( !isLoaded );
}

void AKRWeaponChild::Multicast_NotifyReloadComplete_Implementation() { NotifyReloadComplete(); }
void AKRWeaponChild::Multicast_NotifyReloading_Implementation( bool hadAmmoLeft ) { NotifyReloading( hadAmmoLeft ); }
void AKRWeaponChild::Multicast_NotifyEndSecondaryFire_Implementation() { NotifyEndSecondaryFire(); }
void AKRWeaponChild::Multicast_NotifyBeginSecondaryFire_Implementation() { NotifyBeginSecondaryFire(); }
void AKRWeaponChild::Multicast_NotifyPrimaryFireExecuted_Implementation() { NotifyPrimaryFireExecuted(); }
void AKRWeaponChild::Multicast_NotifyFailedToFire_Implementation() { NotifyFailedToFire(); }
void AKRWeaponChild::Multicast_NotifyEndPrimaryFire_Implementation() { NotifyEndPrimaryFire(); }

void AKRWeaponChild::NotifyReloadComplete_Implementation() {}
void AKRWeaponChild::NotifyReloading_Implementation( bool hadAmmoLeft ) {}
void AKRWeaponChild::NotifyEndSecondaryFire_Implementation() {}
void AKRWeaponChild::NotifyBeginSecondaryFire_Implementation() {}
void AKRWeaponChild::NotifyPrimaryFireExecuted_Implementation() {}
void AKRWeaponChild::NotifyFailedToFire_Implementation() {}
void AKRWeaponChild::NotifyEndPrimaryFire_Implementation() {}
void AKRWeaponChild::NotifyBeginPrimaryFire_Implementation() {}
void AKRWeaponChild::NotifySetIsLoaded_Implementation( bool isLoaded ) {}
