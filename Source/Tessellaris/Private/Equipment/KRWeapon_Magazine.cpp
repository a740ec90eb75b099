/*
 * Chooses the ammunition, keeps the magazine object and carries a reload from the request to the
 * meshes. mCurrentAmmunitionClass is what the magazine holds and mDesiredAmmoClass what the next
 * reload will load; they may differ until SwitchAmmunition makes them equal. A request goes from
 * Reload to Server_Reload, which checks it, and on to Multicast_Reload, where the server starts
 * the timer that ends in ActualReload. Rounds leave the inventory only at that end. Clients follow
 * through the replicated state, count and magazine object.
 */
#include "Equipment/KRWeapon.h"

#include "AkAudioEvent.h"
#include "AkGameplayStatics.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRAmmoType.h"
#include "Equipment/KRTimerOrNextTick.h"
#include "Input/KREnhancedInputComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRGameplayTags.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstance.h"

UKRAmmoType* AKRWeapon::GetDefaultObjectForAmmoType( TSubclassOf<UKRAmmoType> ammoClass ) { return ammoClass ? ammoClass.GetDefaultObject() : nullptr; }

// Reads the class defaults, so it works before a magazine object exists. INDEX_NONE means that
// there is no ammunition class.
int32 AKRWeapon::GetMagSize() const { return mCurrentAmmunitionClass ? mCurrentAmmunitionClass.GetDefaultObject()->GetMagazineSize() : INDEX_NONE; }

UAnimSequence* AKRWeapon::GetBlastrodWeaponIdleAnimationOverride() const
{
	return IsValid( mCurrentMagazineObject ) ? mCurrentMagazineObject->GetBlastrodWeaponIdleAnimationOverride() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// The choice of ammunition

void AKRWeapon::ChooseAmmunitionOnEquip()
{
	// With one allowed class there is nothing to choose: it becomes both desired and current,
	// whatever was set before. With none, both become null, and Equip makes no magazine object.
	if( mAllowedAmmoClasses.Num() < 2 )
	{
		mDesiredAmmoClass = nullptr;
		if( !mAllowedAmmoClasses.IsEmpty() )
		{
			SetDesiredAmmoClass( mAllowedAmmoClasses[ 0 ] );
		}
		mCurrentAmmunitionClass = mDesiredAmmoClass;
		FlushItemState();
		return;
	}

	// The holder may have used up the ammunition that he wanted next.
	const UKRInventoryComponent* const Inventory = GetOwnersInventoryComponent();
	const bool IsDesiredAtHand = mDesiredAmmoClass && Inventory && Inventory->GetNumItems( mDesiredAmmoClass ) > 0;
	// Falls back to the loaded class when the desired one has run out. Otherwise CanReload would
	// go on refusing, even with spare rounds of the loaded class in the inventory.
	if( mCurrentAmmunitionClass && mDesiredAmmoClass != mCurrentAmmunitionClass && !IsDesiredAtHand )
	{
		SetDesiredAmmoClass( mCurrentAmmunitionClass );
	}
	// With nothing loaded, the class found by cycling becomes the current one at once, since Equip
	// needs a class to make the magazine object from.
	if( !mCurrentAmmunitionClass )
	{
		CycleDesiredAmmunitionType();
		mCurrentAmmunitionClass = mDesiredAmmoClass;
		FlushItemState();
	}
}

void AKRWeapon::SetDesiredAmmoClass( TSubclassOf<UKRAmmoType> ammoClass )
{
	if( !IsEquipped() )
	{
		return;
	}
	// A client sends the choice to the server and then also sets its own copy, so it need not wait
	// for replication. The server repeats the check against the allowed classes.
	if( !HasAuthority() )
	{
		Server_SetDesiredAmmoClass( ammoClass );
	}
	if( mAllowedAmmoClasses.Contains( ammoClass ) )
	{
		mDesiredAmmoClass = ammoClass;
		return;
	}
	UE_LOG( LogEquipment, Error, TEXT( "%s: Trying to set desired ammo type \"%s\". Ammo type isn't allowed by weapon." ), *GetName(),
		*GetNameSafe( ammoClass.Get() ) );
	// A class that is not allowed also discards the previous choice: the next reload goes back to
	// the loaded class.
	mDesiredAmmoClass = mCurrentAmmunitionClass;
}

void AKRWeapon::Server_SetDesiredAmmoClass_Implementation( TSubclassOf<UKRAmmoType> ammoClass ) { SetDesiredAmmoClass( ammoClass ); }

void AKRWeapon::CycleDesiredAmmunitionType()
{
	const UKRInventoryComponent* const Inventory = GetOwnersInventoryComponent();
	if( !IsValid( Inventory ) )
	{
		return;
	}
	// Removing entries keeps the order of the allowed classes. If A, B and C are allowed and the
	// holder has only A and C, then A is followed by C, and C by A again.
	TArray<TSubclassOf<UKRAmmoType>> AtHand = mAllowedAmmoClasses;
	AtHand.RemoveAll( [ Inventory ]( const TSubclassOf<UKRAmmoType>& ammoClass ) { return !ammoClass || Inventory->GetNumItems( ammoClass ) == 0; } );
	if( AtHand.IsEmpty() )
	{
		// With nothing in the inventory, the first allowed class is still chosen. CanReload
		// refuses it until the holder picks some up.
		mDesiredAmmoClass = mAllowedAmmoClasses.IsEmpty() ? nullptr : mAllowedAmmoClasses[ 0 ];
		return;
	}
	// The index is -1 for a class that the holder does not have, so the first one follows it.
	SetDesiredAmmoClass( AtHand[ ( AtHand.Find( mDesiredAmmoClass ) + 1 ) % AtHand.Num() ] );
}

void AKRWeapon::Server_CycleDesiredAmmunitionType_Implementation() { CycleDesiredAmmunitionType(); }

int32 AKRWeapon::GetSpareAmmunition( TSubclassOf<UKRAmmoType> ammoClass ) const
{
	if( !ammoClass )
	{
		UE_LOG( LogTemp, Warning, TEXT( "[%s] Trying to check spare ammunitions without any mAmmunitionClass set" ), *GetName() );
		return 0;
	}
	const UKRInventoryComponent* const Inventory = GetOwnersInventoryComponent();
	return IsValid( Inventory ) ? Inventory->GetNumItems( ammoClass ) : 0;
}

// ---------------------------------------------------------------------------------------------------------------------
// The magazine

bool AKRWeapon::InitializeMagazineObject()
{
	if( !mCurrentAmmunitionClass )
	{
		UE_LOG( LogEquipment, Error, TEXT( "%s Cannot create Ammunition from class that is not valid!" ), *GetName() );
		return false;
	}
	UKRAmmoType* const OldMagazine = mCurrentMagazineObject;
	if( OldMagazine )
	{
		RemoveReplicatedSubObject( OldMagazine );
	}
	mCurrentMagazineObject = NewObject<UKRAmmoType>( this, mCurrentAmmunitionClass.Get() );
	// Clients receive the new object only if it is registered as a subobject. The old one was
	// taken off the list above, before the member was overwritten.
	AddReplicatedSubObject( mCurrentMagazineObject );
	// The server gets no replication notify, but has to do the same.
	OnRep_CurrentMagazineObject( OldMagazine );
	// Must come after the notify, which skips an invalid object: a magazine already marked as
	// garbage would keep its delegate and would not be shown as ejected.
	if( OldMagazine )
	{
		OldMagazine->MarkAsGarbage();
	}
	return IsValid( mCurrentMagazineObject );
}

void AKRWeapon::OnRep_CurrentMagazineObject( UKRAmmoType* oldMagazine )
{
	if( IsValid( oldMagazine ) )
	{
		oldMagazine->AmmoFiredDelegate.RemoveDynamic( this, &AKRWeapon::OnAmmoFired );
		oldMagazine->OnAmmoTypeEjected();
		// Gives the ejected mesh the look of the old ammunition, because mCurrentMagazineObject is
		// already the new one.
		SetMagazineMeshMaterials( mEjectMagazineMesh, oldMagazine );
	}
	if( IsValid( mCurrentMagazineObject ) )
	{
		mCurrentMagazineObject->InitializeAmmoType( this, false );
		// The notify can run more than once for the same object, since Equip calls it by hand on
		// clients. Adding it as unique keeps one shot from being handled twice.
		mCurrentMagazineObject->AmmoFiredDelegate.AddUniqueDynamic( this, &AKRWeapon::OnAmmoFired );
		SetMagazineMeshMaterials( mCurrentMagazineMesh, mCurrentMagazineObject );
		OnCurrentAmmoTypeChanged( mCurrentMagazineObject );
		// The old value may lie outside the range of the new ammunition.
		mCurrentDispersion = mCurrentMagazineObject->GetRestingDispersion();
	}
}

void AKRWeapon::ConsumeAmmunition()
{
	// FireAmmunition has asked CanFire before, so there is a round to take. The last one leads to
	// EWS_NeedReload, which ends the firing state and is what TryAutoReload looks for.
	--mCurrentAmmoCount;
	FlushItemState();
	if( !HasAmmunition() )
	{
		SetWeaponState( EWeaponState::EWS_NeedReload );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Asking for a reload

void AKRWeapon::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		// Both events share one handler, which tells them apart by the value: not zero while the
		// key is held, zero on release.
		Component->BindActionByTag( FKRGameplayTags::Input.Equipment_Reload, ETriggerEvent::Triggered, this, &AKRWeapon::Input_Reload );
		Component->BindActionByTag( FKRGameplayTags::Input.Equipment_Reload, ETriggerEvent::Completed, this, &AKRWeapon::Input_Reload );
	}
}

void AKRWeapon::Input_Reload( const FInputActionValue& actionValue )
{
	if( GetIsReloading() )
	{
		return;
	}
	if( actionValue.IsNonZero() )
	{
		mAmmoSwitchUsedRadialMenu = false;
		mOnAmmoCyclingPressed.Broadcast();
		return;
	}
	mOnAmmoCyclingReleased.Broadcast();
	// The reload waits for the release, because the same key can also serve to pick ammunition. If
	// mAmmoSwitchUsedRadialMenu was set since the press, the release does not ask for a reload.
	if( !mAmmoSwitchUsedRadialMenu )
	{
		Reload();
	}
	mAmmoSwitchUsedRadialMenu = false;
}

void AKRWeapon::Reload()
{
	if( !GetIsReloading() )
	{
		// A reload asked for now makes the delayed automatic one needless. Multicast_Reload clears
		// the timer on the other machines.
		GetWorldTimerManager().ClearTimer( mAutoReloadTimerHandle );
		Server_Reload();
	}
}

bool AKRWeapon::CanReload() const
{
	// Counts the desired class and not the loaded one, so a switch is possible even when no spare
	// rounds of the loaded class are left. One spare round is enough.
	return IsValid( GetOwnersInventoryComponent() ) && mDesiredAmmoClass && !GetWorldTimerManager().IsTimerPending( mAutoReloadTimerHandle )
		&& GetSpareAmmunition( mDesiredAmmoClass ) > 0;
}

void AKRWeapon::TryAutoReload()
{
	if( mWeaponState == EWeaponState::EWS_NeedReload && mAutomaticallyReload && CanReload() )
	{
		// Even a delay of 0 puts the reload on the next tick, when the current shot has been dealt
		// with.
		KRTimerOrNextTick::Set( mAutoReloadTimerHandle, this, &AKRWeapon::Reload, mAutoReloadDelay );
	}
}

void AKRWeapon::Server_Reload_Implementation()
{
	// A full magazine is refused only if it already holds the desired class, since a switch makes
	// sense at any count. The count may exceed the magazine size, because DrawMagazineSize
	// sometimes allows more.
	const bool IsFull = IsValid( mCurrentMagazineObject ) && mCurrentAmmoCount >= mCurrentMagazineObject->GetMagazineSize();
	if( !GetIsReloading() && !( IsFull && mDesiredAmmoClass == mCurrentAmmunitionClass ) && CanReload() )
	{
		Multicast_Reload();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The reload

void AKRWeapon::Multicast_Reload_Implementation()
{
	if( !mDesiredAmmoClass || ( IsLocalInstigator() && !IsValid( GetOwnersInventoryComponent() ) ) )
	{
		SetWeaponState( GetRestingState() );
		return;
	}
	GetWorldTimerManager().ClearTimer( mAutoReloadTimerHandle );
	GetWorldTimerManager().ClearTimer( mRefireTimerHandle );

	// Has to be read before SwitchAmmunition sets the count to 0, as the effects are told whether
	// rounds were left.
	const bool HadAmmoLeft = HasAmmunition();
	if( HasAuthority() )
	{
		// Runs before a switch replaces the magazine object, so that the ejected mesh shows the
		// old one.
		ShowEjectedMagazine();
		const bool IsSwitch = mDesiredAmmoClass != mCurrentAmmunitionClass;
		if( IsSwitch )
		{
			SwitchAmmunition();
		}
		// A reload of the same class keeps the magazine object. A new one is made only for another
		// class or when there is none.
		if( ( IsSwitch || !IsValid( mCurrentMagazineObject ) ) && !InitializeMagazineObject() )
		{
			UE_LOG( LogEquipment, Error, TEXT( "%s: Error happened when creating Ammo Type object. Please check that the provided classes are valid." ),
				*GetName() );
			return;
		}
		// The multiplier comes from the magazine object after the switch, so the new ammunition
		// sets the time: a reload time of 2 seconds and a multiplier of 1.5 give 3 seconds.
		KRTimerOrNextTick::Set( mReloadTimerHandle, this, &AKRWeapon::ActualReload, mCurrentMagazineObject->GetReloadTimeMultiplier() * mReloadTime );
		// Clients only take this state from the server. A reload may be over before this call reaches them, and then nothing would end it there.
		SetWeaponState( EWeaponState::EWS_Reloading );
	}
	PlayReloadEffects( HadAmmoLeft );
}

void AKRWeapon::SwitchAmmunition()
{
	AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	if( HasAmmunition() && mCurrentAmmunitionClass && Character )
	{
		// Rounds left in the magazine go back to the inventory, and what does not fit is dropped:
		// with 30 rounds and room for 20, a pickup with 10 appears.
		const int32 NumAdded = Character->GetInventory()->AddStack( FInventoryStack( mCurrentAmmoCount, mCurrentAmmunitionClass ), true );
		if( NumAdded < mCurrentAmmoCount )
		{
			const FInventoryStack Rest( mCurrentAmmoCount - NumAdded, mCurrentAmmunitionClass );
			TArray<AKRItemPickup_Spawnable*> Drops;
			AKRItemPickup_Spawnable::CreateItemDropsInCylinder( GetWorld(), { Rest }, Character->GetInventoryDropLocation(), 1.f, { Character }, Drops );
		}
	}
	// The count is cleared together with the change of class, or the old rounds would count as new
	// ammunition. ActualReload fills the magazine later.
	mCurrentAmmoCount = 0;
	mCurrentAmmunitionClass = mDesiredAmmoClass;
	FlushItemState();
}

int32 AKRWeapon::DrawMagazineSize( int32 spareAmmo ) const
{
	const int32 Size = mCurrentMagazineObject->GetMagazineSize();
	const int32 LuckySize = Size >= 70 ? 420 : 69;
	// Needs enough spare rounds to reach the lucky size: with a size of 30 and 10 rounds loaded,
	// 69 - 10 = 59 of them. The draw then succeeds about once in 1000 reloads. A magazine for a
	// single round always keeps its size.
	const bool CanBeLucky = Size >= 2 && spareAmmo >= LuckySize - mCurrentAmmoCount;
	return CanBeLucky && FMath::FRandRange( 0.f, 1000.f ) < 1.f ? LuckySize : Size;
}

void AKRWeapon::ActualReload()
{
	UKRInventoryComponent* const Inventory = GetOwnersInventoryComponent();
	if( IsValid( Inventory ) && IsValid( mCurrentMagazineObject ) )
	{
		const int32 SpareAmmo = GetSpareAmmunition( mCurrentAmmunitionClass );
		// Only the missing rounds are loaded, as far as the spare ones reach: with a size of 30,
		// 12 rounds left and 10 spare, min( 18, 10 ) loads 10 and gives 22. The spare rounds may
		// be gone by the end of the reload, and then nothing moves.
		const int32 NumLoaded = FMath::Min( DrawMagazineSize( SpareAmmo ) - mCurrentAmmoCount, SpareAmmo );
		if( NumLoaded > 0 )
		{
			mCurrentAmmoCount += NumLoaded;
			FlushItemState();
			Inventory->Remove( mCurrentAmmunitionClass, NumLoaded );
		}
	}
	// Also runs when nothing could be loaded, or the weapon would stay in the reload state. The
	// mesh comes after the count, because its visibility depends on it.
	SetWeaponState( GetRestingState() );
	ShowLoadedMagazine();
}

// The timer runs only on the server. Without a running timer, as on a client, the result is -1.
float AKRWeapon::GetReloadTimeLeft() const { return GetWorldTimerManager().GetTimerRemaining( mReloadTimerHandle ); }

void AKRWeapon::PlayReloadEffects_Implementation( bool hadAmmoLeft )
{
	if( mReloadSound )
	{
		UAkGameplayStatics::PostEvent( mReloadSound, this );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The meshes of the magazines

void AKRWeapon::CreateMagazineMesh( TObjectPtr<USkeletalMeshComponent>& mesh )
{
	if( !IsValid( mesh ) )
	{
		static const FName NoCollision( TEXT( "NoCollision" ) );
		mesh = NewObject<USkeletalMeshComponent>( this );
		mesh->SetCollisionProfileName( NoCollision );
		mesh->RegisterComponent();
	}
}

void AKRWeapon::UpdateMagazineMeshAttachment()
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	USkeletalMeshComponent* Parent = mAttachMagazineToPlayer && Character ? Character->GetMainMesh() : FindComponentByClass<USkeletalMeshComponent>();
	// When the weapon has no other skeletal mesh, the search can return the magazine mesh itself,
	// which cannot be its own parent.
	if( !IsValid( Parent ) || Parent == mCurrentMagazineMesh )
	{
		return; // The weapon has no mesh of its own.
	}
	const auto Attach = [ Parent ]( USkeletalMeshComponent* mesh, FName boneName )
	{
		if( IsValid( mesh ) && !boneName.IsNone() )
		{
			mesh->AttachToComponent( Parent, FAttachmentTransformRules::SnapToTargetIncludingScale, boneName );
		}
	};
	Attach( mCurrentMagazineMesh, mCurrentMagazineBoneName );
	Attach( mEjectMagazineMesh, mEjectMagazineBoneName );
}

void AKRWeapon::SetMagazineMeshMaterials( USkeletalMeshComponent* mesh, const UKRAmmoType* ammo )
{
	if( !IsValid( mesh ) || !IsValid( ammo ) )
	{
		return;
	}
	// The mesh goes first, since the material slots filled below belong to it.
	mesh->SetSkeletalMesh( ammo->GetMagazineMesh() );
	mesh->SetAnimInstanceClass( ammo->GetMagazineMeshAnimClass() );
	if( IsInstigatorInFirstPerson() )
	{
		const TArray<TObjectPtr<UMaterialInstance>>& Materials = ammo->GetMagazineMeshMaterials1p();
		for( int32 Slot = 0; Slot < Materials.Num(); ++Slot )
		{
			mesh->SetMaterial( Slot, Materials[ Slot ] );
		}
		return;
	}
	const TArray<FSkeletalMaterial>& Materials = ammo->GetMagazineMeshMaterials();
	for( int32 Slot = 0; Slot < FMath::Min( Materials.Num(), mesh->GetNumMaterials() ); ++Slot )
	{
		mesh->SetMaterial( Slot, Materials[ Slot ].MaterialInterface );
	}
}

void AKRWeapon::ShowEjectedMagazine()
{
	if( IsValid( mEjectMagazineMesh ) )
	{
		SetMagazineMeshMaterials( mEjectMagazineMesh, mCurrentMagazineObject );
		mEjectMagazineMesh->SetHiddenInGame( false );
	}
}

void AKRWeapon::ShowLoadedMagazine()
{
	if( IsValid( mEjectMagazineMesh ) )
	{
		mEjectMagazineMesh->SetHiddenInGame( true );
		SetMagazineMeshMaterials( mEjectMagazineMesh, mCurrentMagazineObject );
	}
	if( IsValid( mCurrentMagazineMesh ) )
	{
		// An empty magazine is not shown on the weapon. On clients this depends on the replicated
		// count.
		mCurrentMagazineMesh->SetHiddenInGame( !HasAmmunition() );
	}
}

void AKRWeapon::OnCameraModeChanged_Implementation( ECameraMode newCameraMode )
{
	Super::OnCameraModeChanged_Implementation( newCameraMode );
	if( mAttachMagazineToPlayer )
	{
		UpdateMagazineMeshAttachment();
	}
	// The choice between the two material lists depends on the view, so both meshes are dressed
	// again after a change.
	SetMagazineMeshMaterials( mCurrentMagazineMesh, mCurrentMagazineObject );
	SetMagazineMeshMaterials( mEjectMagazineMesh, mCurrentMagazineObject );
}
