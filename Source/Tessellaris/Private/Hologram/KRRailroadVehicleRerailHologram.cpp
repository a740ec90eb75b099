/*
 * Shows a ghost mesh for a derailed vehicle and passes the player's use of it on to that vehicle.
 * Setup must be called after the spawn to name the vehicle and give the mesh. The vehicle is held
 * weakly and may vanish at any time, so each forwarded call tests it first. The ghost removes
 * itself once the vehicle is gone or no longer derailed.
 */
#include "Hologram/KRRailroadVehicleRerailHologram.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/StaticMeshComponent.h"
#include "KRConstants.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Rendering/KROutlineComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadVehicleRerailHologram )

AKRRailroadVehicleRerailHologram::AKRRailroadVehicleRerailHologram()
{
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Static );
	PrimaryActorTick.bCanEverTick = true;
	// The tick only decides when the ghost has to go, so once a second is enough. The ghost can
	// therefore outlast its reason by about that long.
	PrimaryActorTick.TickInterval = 1.f;
}

void AKRRailroadVehicleRerailHologram::Setup( AKRRailroadVehicle* vehicle, UStaticMesh* mesh )
{
	mVehicle = vehicle;

	UStaticMeshComponent* const Ghost = NewObject<UStaticMeshComponent>( this );
	Ghost->SetupAttachment( RootComponent );
	Ghost->SetMobility( EComponentMobility::Static );
	Ghost->SetCollisionProfileName( KRCollisionProfile::DerailedRailroadVehicleHologram );
	Ghost->SetStaticMesh( mesh );
	Ghost->SetRenderCustomDepth( true );
	// Registration comes last, because a registered static component does not accept a new mesh
	// during play.
	Ghost->RegisterComponent();
}

void AKRRailroadVehicleRerailHologram::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	// Only the authority destroys the ghost. A client leaves it alone even if its own vehicle
	// pointer is empty.
	if( HasAuthority() && !( mVehicle.IsValid() && mVehicle->IsDerailed() ) )
	{
		Destroy();
	}
}

// --- Use ---

void AKRRailroadVehicleRerailHologram::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	if( mVehicle.IsValid() )
	{
		// The vehicle fills in the state, so the ghost offers whatever the vehicle offers. Without
		// a vehicle, the state stays as the caller passed it.
		Execute_UpdateUseState( mVehicle.Get(), byCharacter, atLocation, componentHit, out_useState );
	}
}

void AKRRailroadVehicleRerailHologram::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( mVehicle.IsValid() )
	{
		Execute_OnUse( mVehicle.Get(), byCharacter, state );
	}
}

void AKRRailroadVehicleRerailHologram::OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( mVehicle.IsValid() )
	{
		Execute_OnUseStop( mVehicle.Get(), byCharacter, state );
	}
}

bool AKRRailroadVehicleRerailHologram::IsUseable_Implementation() const { return mVehicle.IsValid() && Execute_IsUseable( mVehicle.Get() ); }

FText AKRRailroadVehicleRerailHologram::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	return mVehicle.IsValid() ? Execute_GetLookAtDecription( mVehicle.Get(), byCharacter, state ) : FText();
}

void AKRRailroadVehicleRerailHologram::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( UKROutlineComponent* const Outline = byCharacter->GetOutline() )
	{
		// The outline goes around the ghost, not the vehicle, and StopIsLookedAt hides it for the
		// same actor.
		Outline->ShowOutline( this, EOutlineColor::OC_USABLE, true, false );
	}
}

void AKRRailroadVehicleRerailHologram::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( UKROutlineComponent* const Outline = byCharacter->GetOutline() )
	{
		Outline->HideOutline( this );
	}
}
