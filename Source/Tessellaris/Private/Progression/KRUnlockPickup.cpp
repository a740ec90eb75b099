/*
 * Implements a world pickup that grants a schematic once and then counts as collected. The server
 * settles the state in BeginPlay, changes it when the pickup is taken or its schematic is
 * purchased elsewhere, and replicates it. Each change made here is followed by UpdateVisuals,
 * which does nothing in the base class. The customization variant uses it to show or hide a mesh,
 * taken from the pickup itself or from the schematic's unlocks, and to fit a collision sphere
 * around it.
 */
#include "Progression/KRUnlockPickup.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "Components/SphereComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/CollisionProfile.h"
#include "Engine/StaticMesh.h"
#include "GameFramework/PlayerController.h"
#include "KRGameplayEventTags.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerCustomizationDesc.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockTypes.h"
#include "Rendering/KROutlineComponent.h"
#include "Save/KRCustomVersions.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRUnlockPickup )

namespace
{
	/** Returns the mesh of a helmet or a trinket; null for other kinds of customization. */
	UStaticMesh* GetMeshOfCustomization( UClass* desc )
	{
		if( desc && desc->IsChildOf<UKRPlayerHelmetCustomizationDesc>() )
		{
			return UKRPlayerHelmetCustomizationDesc::GetHelmetMesh( desc );
		}
		return UKRPlayerTrinketCustomizationDesc::GetTrinketMesh( desc );
	}
}

void AKRUnlockPickup::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	// Records the version in the archive, so that loading code can tell which format the data was
	// written in.
	ar.UsingCustomVersion( FTessellarisCustomVersion::GUID );
}

void AKRUnlockPickup::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRUnlockPickup, mPickupState );
}

void AKRUnlockPickup::BeginPlay()
{
	// Clients get null here: they neither choose a state nor listen for purchases, but receive
	// mPickupState by replication.
	if( AKRSchematicManager* const Schematics = HasAuthority() ? AKRSchematicManager::Get( GetWorld() ) : nullptr )
	{
		// A purchased schematic overrides whatever state the pickup had. Otherwise only Unknown
		// becomes Available, so a pickup that is already Collected stays so.
		if( mSchematic && Schematics->IsSchematicPurchased( mSchematic ) )
		{
			mPickupState = ESchematicPickupState::Collected;
		}
		else if( mPickupState == ESchematicPickupState::Unknown )
		{
			mPickupState = ESchematicPickupState::Available;
		}
		Schematics->PurchasedSchematicDelegate.AddUniqueDynamic( this, &AKRUnlockPickup::SomeSchematicPurchased );
	}
	// The state is settled before this call, so Blueprint logic that runs on BeginPlay already
	// sees the right value.
	Super::BeginPlay();
	UpdateVisuals();
}

void AKRUnlockPickup::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() ) )
	{
		Schematics->PurchasedSchematicDelegate.RemoveAll( this );
	}
}

void AKRUnlockPickup::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	// Looking at the pickup is valid in every case; whether it can be used at all is decided by
	// IsUseable.
	out_useState.SetUseState( UKRUseState_Valid::StaticClass() );
}

bool AKRUnlockPickup::IsUseable_Implementation() const { return mSchematic && mPickupState == ESchematicPickupState::Available; }

FText AKRUnlockPickup::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	if( state.State != UKRUseState_Valid::StaticClass() )
	{
		return FText::GetEmpty();
	}
	// The pattern receives the name of the use key as argument 0 and that of the schematic as
	// argument 1.
	return FText::Format( FText::FromStringTable( TEXT( "Buildables_UI" ), TEXT( "UnlockPickup/LookAtDescription/Pattern" ) ), KRUseKey::GetName( byCharacter ),
		UKRSchematic::GetSchematicDisplayName( mSchematic ) );
}

void AKRUnlockPickup::PickUpByCharacter( AKRCharacterPlayer* character )
{
	if( !HasAuthority() )
	{
		return;
	}
	if( mSchematic )
	{
		AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
		// An owned schematic is not granted again, but the tape event, the collected state and the
		// effect below still follow.
		if( !Schematics->IsSchematicPurchased( mSchematic ) )
		{
			Schematics->GiveAccessToSchematic( mSchematic, character );
		}
		if( !UKRSchematic::GetUnlocksOfClass<UKRUnlockTape>( mSchematic ).IsEmpty() )
		{
			// Without a character, or with one that no player controls, the event is still sent,
			// with a null player.
			APlayerController* const Player = character ? character->GetController<APlayerController>() : nullptr;
			KRGameplayEventTags::Dispatch( GetWorld(), KRGameplayEventTags::PickedUpBoomboxTape, Player );
		}
	}
	// Needed even after a grant: with no schematic, or one already owned, no purchase takes place
	// that could mark the pickup through SomeSchematicPurchased. Marking it twice changes nothing.
	MarkAsCollected();
	Multicast_PlayPickupEffect( character );
}

void AKRUnlockPickup::SomeSchematicPurchased( TSubclassOf<UKRSchematic> schematic )
{
	// The delegate reports every purchase, so each pickup has to pick out its own schematic.
	if( schematic == mSchematic )
	{
		MarkAsCollected();
	}
}

void AKRUnlockPickup::MarkAsCollected()
{
	mPickupState = ESchematicPickupState::Collected;
	UpdateVisuals();
	// Sends the new state soon instead of waiting for the actor's next regular net update.
	ForceNetUpdate();
}

void AKRUnlockPickup::Multicast_PlayPickupEffect_Implementation( AKRCharacterPlayer* byCharacter ) { PlayPickupEffect( byCharacter ); }

void AKRUnlockPickup::UpdateVisuals_Implementation() {}

// ---------------------------------------------------------------------------------------------------------------------

AKRUnlockPickup_Customization::AKRUnlockPickup_Customization()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	// The root must be static too, as a static component cannot be attached to a movable parent.
	RootComponent->SetMobility( EComponentMobility::Static );

	mStaticMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "StaticMesh" ) );
	mStaticMeshComponent->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	mStaticMeshComponent->SetMobility( EComponentMobility::Static );
	mStaticMeshComponent->SetCanEverAffectNavigation( false );
	mStaticMeshComponent->SetupAttachment( RootComponent );

	mSphereComponent = CreateDefaultSubobject<USphereComponent>( TEXT( "Sphere" ) );
	mSphereComponent->SetCollisionProfileName( UCollisionProfile::BlockAll_ProfileName );
	mSphereComponent->SetCollisionEnabled( ECollisionEnabled::QueryAndPhysics );
	mSphereComponent->SetCanEverAffectNavigation( false );
	mSphereComponent->SetupAttachment( mStaticMeshComponent );
}

void AKRUnlockPickup_Customization::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( UKROutlineComponent* const Outline = byCharacter->GetOutline() )
	{
		Outline->ShowOutline( this, EOutlineColor::OC_USABLE, true, false );
	}
}

void AKRUnlockPickup_Customization::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( UKROutlineComponent* const Outline = byCharacter->GetOutline() )
	{
		Outline->HideOutline( this );
	}
}

void AKRUnlockPickup_Customization::UpdateVisuals_Implementation()
{
	const bool IsAvailable = mPickupState == ESchematicPickupState::Available;
	if( IsAvailable )
	{
		// The mesh is only looked up while it will be shown; a collected pickup keeps whatever it
		// had and is hidden.
		UpdateMesh();
	}
	mStaticMeshComponent->SetVisibility( IsAvailable, true );
	// Hiding a component does not stop its collision, so the sphere has to be switched off
	// separately.
	mSphereComponent->SetCollisionEnabled( IsAvailable ? ECollisionEnabled::QueryAndPhysics : ECollisionEnabled::NoCollision );
}

UStaticMesh* AKRUnlockPickup_Customization::FindCustomizationMesh() const
{
	UStaticMesh* Found = nullptr;
	for( const UKRUnlockCustomization* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlockCustomization>( mSchematic ) )
	{
		for( const TSubclassOf<UKRPlayerCustomizationDesc> Desc : Unlock->mCustomizationUnlocks )
		{
			if( UStaticMesh* const Mesh = GetMeshOfCustomization( Desc ) )
			{
				Found = Mesh;
				// This leaves the inner loop only. Within one unlock the first mesh counts, but a
				// later unlock that has a mesh replaces it: with meshes A and B in the first
				// unlock and C in the second, the result is C.
				break;
			}
		}
	}
	return Found;
}

void AKRUnlockPickup_Customization::UpdateMesh()
{
	// A mesh set on the pickup wins over the schematic's. With neither a mesh nor a schematic the
	// result is null, and the component keeps the mesh it has.
	if( UStaticMesh* const Mesh = mPickupMesh || !mSchematic ? mPickupMesh.Get() : FindCustomizationMesh() )
	{
		// A static component refuses a new mesh during play.
		mStaticMeshComponent->SetMobility( EComponentMobility::Movable );
		mStaticMeshComponent->SetStaticMesh( Mesh );
		mStaticMeshComponent->SetMobility( EComponentMobility::Static );
		// A size of 0 or less leaves the scale alone, and the check on Z prevents a division by
		// zero for a flat mesh.
		if( const FVector Extent = Mesh->GetBoundingBox().GetExtent(); mPickupMeshSize > 0.f && Extent.Z > UE_SMALL_NUMBER )
		{
			mStaticMeshComponent->SetRelativeScale3D( Extent * ( mPickupMeshSize / static_cast<float>( Extent.Z ) ) / 100.0 );
		}
	}
	// Runs even if no new mesh was found, so that the sphere also fits a mesh assigned to the
	// component beforehand.
	if( const UStaticMesh* const Shown = mStaticMeshComponent->GetStaticMesh() )
	{
		const FBox Box = Shown->GetBoundingBox();
		// The sphere is a child of the mesh component, so the centre of the box, given in the
		// mesh's own space, serves directly as its relative location.
		mSphereComponent->SetRelativeLocation( Box.GetCenter() );
		mSphereComponent->SetSphereRadius( static_cast<float>( Box.GetExtent().GetMax() * mStaticMeshComponent->GetRelativeScale3D().GetMax() ), true );
	}
}
