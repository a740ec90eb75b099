/*
 * Holds the weapon's replicated state and ties equipping, unequipping and saving to it. The server
 * picks the ammunition and makes the magazine object, while clients rebuild their visuals in the
 * replication notifies. Local changes of state go through SetWeaponState, which tells the
 * listeners; OnRep_WeaponState does the same for a state that arrives from the server.
 */
#include "Equipment/KRWeapon.h"

#include "Animation/AnimInstance.h"
#include "Character/KRCharacterPlayer.h"
#include "Components/SkeletalMeshComponent.h"
#include "Engine/World.h"
#include "Equipment/KRAmmoType.h"
#include "Net/UnrealNetwork.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWeapon )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWeaponState )

AKRWeapon::AKRWeapon()
{
	mEquipmentSlot = EEquipmentSlot::ES_ARMS;
	// The actions are bit flags, so this adds primary fire without dropping what the base class
	// may have set.
	mDefaultEquipmentActions |= uint8( EDefaultEquipmentAction::PrimaryFire );
}

void AKRWeapon::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRWeapon, mCurrentAmmoCount );
	DOREPLIFETIME( AKRWeapon, mCurrentAmmunitionClass );
	DOREPLIFETIME( AKRWeapon, mDesiredAmmoClass );
	DOREPLIFETIME( AKRWeapon, mCurrentMagazineObject );
	DOREPLIFETIME( AKRWeapon, mWeaponState );
}

void AKRWeapon::BeginPlay()
{
	Super::BeginPlay();
	if( !IsValid( mCurrentMagazineObject ) )
	{
		return;
	}
	// A magazine object that already exists by now has to be registered to replicate with the
	// weapon. One that is made later is registered by InitializeMagazineObject.
	AddReplicatedSubObject( mCurrentMagazineObject );
	if( GetNetMode() != NM_DedicatedServer )
	{
		SetMagazineMeshMaterials( mCurrentMagazineMesh, mCurrentMagazineObject );
	}
}

void AKRWeapon::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	UpdateDispersion( deltaSeconds );
}

void AKRWeapon::OnRep_Instigator()
{
	Super::OnRep_Instigator();
	// The instigator and the magazine object replicate separately, so the magazine may have been
	// set up before the instigator was known here.
	if( IsValid( mCurrentMagazineObject ) )
	{
		mCurrentMagazineObject->SetAmmoInstigator( GetInstigator() );
	}
}

UKRInventoryComponent* AKRWeapon::GetOwnersInventoryComponent() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	return Character ? Character->GetInventory() : nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// The state

void AKRWeapon::SetWeaponState( EWeaponState newState )
{
	if( newState != mWeaponState )
	{
		const EWeaponState OldState = mWeaponState;
		mWeaponState = newState;
		ForceNetUpdate();
		mOnWeaponStateChanged.Broadcast( OldState, newState );
	}
}

void AKRWeapon::OnRep_WeaponState( EWeaponState oldState )
{
	// Clients never enter the reload state by themselves, so the magazine meshes follow the
	// replicated state here. On the server, Multicast_Reload and ActualReload switch them.
	if( GetIsReloading() )
	{
		ShowEjectedMagazine();
	}
	else if( oldState == EWeaponState::EWS_Reloading )
	{
		ShowLoadedMagazine();
	}
	mOnWeaponStateChanged.Broadcast( oldState, mWeaponState );
}

bool AKRWeapon::CanPickBestUsableActor_Implementation() const { return !GetIsReloading() && !GetIsFiring(); }

bool AKRWeapon::IsEquipmentMontageTagAllowed_Implementation( FName montageTag ) const
{
	static const FName HasAmmunitionTag( TEXT( "HasAmmunition" ) );
	return montageTag == HasAmmunitionTag ? HasAmmunition() : Super::IsEquipmentMontageTagAllowed_Implementation( montageTag );
}

// ---------------------------------------------------------------------------------------------------------------------
// Equipping

void AKRWeapon::Equip( AKRCharacterPlayer* character )
{
	Super::Equip( character );
	// Both meshes must exist before the magazine object is set up, because
	// SetMagazineMeshMaterials skips a mesh that is null.
	CreateMagazineMesh( mCurrentMagazineMesh );
	CreateMagazineMesh( mEjectMagazineMesh );
	UpdateMagazineMeshAttachment();

	if( !HasAuthority() )
	{
		// The magazine object may have replicated before there were meshes to dress, so the notify
		// is run again. Null as the old magazine means that nothing is ejected.
		OnRep_CurrentMagazineObject( nullptr );
	}
	else
	{
		ChooseAmmunitionOnEquip();
		if( mCurrentAmmunitionClass )
		{
			InitializeMagazineObject();
		}
	}
	SetMagazineMeshMaterials( mCurrentMagazineMesh, mCurrentMagazineObject );
	// On a client that has just joined, the weapon may already be reloading or firing.
	if( HasAuthority() || mWeaponState == EWeaponState::EWS_Unequipped )
	{
		SetWeaponState( GetRestingState() );
	}
	ShowLoadedMagazine();
	if( HasAuthority() )
	{
		// TryAutoReload acts only in the state EWS_NeedReload, so the resting state must have been
		// set before.
		TryAutoReload();
	}
}

void AKRWeapon::UnEquip()
{
	// A reload that ended after the weapon was put away would still take rounds from the inventory
	// and overwrite the unequipped state. The refire timer may run on, since RefireCheckTimer
	// fires only in the firing state.
	GetWorldTimerManager().ClearTimer( mReloadTimerHandle );
	GetWorldTimerManager().ClearTimer( mAutoReloadTimerHandle );
	SetWeaponState( EWeaponState::EWS_Unequipped );
	if( UAnimInstance* const Animation = IsValid( mWeaponMesh ) ? mWeaponMesh->GetAnimInstance() : nullptr )
	{
		constexpr float BlendOutTime = 0.2f;
		Animation->StopAllMontages( BlendOutTime );
	}
	// The loop goes over pointers to the members, so that it can null the members themselves. The
	// next Equip then makes new meshes.
	for( TObjectPtr<USkeletalMeshComponent>* Mesh : { &mCurrentMagazineMesh, &mEjectMagazineMesh } )
	{
		if( IsValid( *Mesh ) )
		{
			( *Mesh )->DestroyComponent();
		}
		*Mesh = nullptr;
	}
	mWantsToFire = false;
	Super::UnEquip();
}

// ---------------------------------------------------------------------------------------------------------------------
// The item state

FKRDynamicStruct AKRWeapon::SaveToItemState_Implementation() const
{
	// An empty magazine saves as an empty struct, which also drops its ammunition class.
	// LoadFromItemState leaves the members alone when it gets one.
	if( !mCurrentAmmunitionClass || !HasAmmunition() )
	{
		return FKRDynamicStruct();
	}
	FKRWeaponItemState State;
	State.CurrentAmmoCount = mCurrentAmmoCount;
	State.CurrentAmmunitionClass = mCurrentAmmunitionClass;
	return FKRDynamicStruct( State );
}

void AKRWeapon::LoadFromItemState_Implementation( const FKRDynamicStruct& itemState )
{
	const FKRWeaponItemState* const State = itemState.GetValueAs<FKRWeaponItemState>();
	if( !State )
	{
		return;
	}
	mCurrentAmmunitionClass = State->CurrentAmmunitionClass;
	mCurrentAmmoCount = FMath::Max( State->CurrentAmmoCount, 0 );
	// An unequipped weapon keeps its state here, because Equip sets the resting state later.
	if( IsEquipped() )
	{
		SetWeaponState( GetRestingState() );
	}
}
