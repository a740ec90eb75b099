/*
 * Ties a locomotive to its electric supply, its headlights and its part in multiple unit control.
 * The train holds the master, and each locomotive derives its role from it on demand instead of
 * storing one. UpdatePower carries data both ways: on the server it turns the forces of the
 * movement component into consumption and production, and on every machine it tells that component
 * whether there is power. The headlight mode is calculated on the server from power, master and
 * orientation, then replicated and applied by the same function on both sides.
 */
#include "Railroad/KRLocomotive.h"

#include "Components/SkeletalMeshComponent.h"
#include "Components/SpotLightComponent.h"
#include "Components/StaticMeshComponent.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Railroad/KRLocomotiveMovementComponent.h"
#include "Railroad/KRRailroadFunctionLibrary.h"
#include "Railroad/KRTrain.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRLocomotive )

const FName AKRLocomotive::VehicleMovementComponentName( TEXT( "VehicleMovementComponent" ) );
FOnLocomotiveControllerChanged AKRLocomotive::OnPossessedBy;
FOnLocomotiveControllerChanged AKRLocomotive::OnUnPossessed;

AKRLocomotive::AKRLocomotive()
{
	mSlidingShoe = CreateDefaultSubobject<UKRPowerConnectionComponent>( TEXT( "SlidingShoe" ) );
	mSlidingShoe->SetupAttachment( RootComponent );
	mSlidingShoe->SetMobility( EComponentMobility::Movable );
	mSlidingShoe->SetIsHidden( true );

	mPowerInfo = CreateDefaultSubobject<UKRPowerInfoComponent>( TEXT( "PowerInfo" ) );

	mVehicleMovement = CreateDefaultSubobject<UKRLocomotiveMovementComponent>( VehicleMovementComponentName );
	mVehicleMovement->SetUpdatedComponent( mMesh );
	mVehicleMovement->SetNetAddressable();
}

void AKRLocomotive::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRLocomotive, mHasPower );
	DOREPLIFETIME( AKRLocomotive, mHeadlightMode );
}

UPawnMovementComponent* AKRLocomotive::GetMovementComponent() const { return mVehicleMovement; }

UKRRailroadVehicleMovementComponent* AKRLocomotive::GetRailroadVehicleMovementComponent() const { return mVehicleMovement; }

void AKRLocomotive::BeginPlay()
{
	// The vehicle joins its train in the base function, which puts the shoe on the third rail.
	mPowerInfo->SetReplicationRelevancyOwner( this );
	if( HasAuthority() )
	{
		mPowerInfo->SetMaximumTargetConsumption( mPowerConsumption.Max );
		mPowerInfo->SetProductionRegenerative( true );
		// The supply has to be complete before Super::BeginPlay puts the shoe on the rail, and
		// mHasPower needs a first value for the headlights below.
		mSlidingShoe->SetPowerInfo( mPowerInfo );
		mHasPower = mPowerInfo->HasPower();
	}
	Super::BeginPlay();
	// Runs after the base function, because without a train there is no master and the lights
	// would be calculated as off.
	UpdateHeadlightsMode();
}

void AKRLocomotive::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	// Effects and horn sounds are skipped for a locomotive that isn't significant. mLastHornInput
	// keeps its old value meanwhile, so a horn that was pressed in that time starts in the first
	// significant tick.
	if( !GetIsSignificant() )
	{
		return;
	}
	UpdateVFX();
	// Only a change of the input raises an event, so a horn that is held down begins once and not
	// in each frame.
	if( const bool Horn = mVehicleMovement->GetHornInput(); Horn != mLastHornInput )
	{
		mLastHornInput = Horn;
		Horn ? OnHonkBegin() : OnHonkEnd();
	}
}

void AKRLocomotive::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	Super::DisplayDebug( canvas, debugDisplay, YL, YPos );
	if( !debugDisplay.IsDisplayOn( KRDebugDisplay::Trains ) )
	{
		return;
	}
	FDisplayDebugManager& Display = canvas->DisplayDebugManager;
	Display.DrawString( GetName() );
	if( const EMultipleUnitControl Role = GetMultipleUnitRole(); Role != EMultipleUnitControl::MUC_Disabled )
	{
		Display.DrawString( FString::Printf( TEXT( "  MU: %s\n" ), Role == EMultipleUnitControl::MUC_Master ? TEXT( "master" ) : TEXT( "slave" ) ) );
	}
	if( mTrain )
	{
		UKRRailroadFunctionLibrary::DrawDebugRailroadPath( mTrain->GetAtcData().Path, FColor::Green, FColor::Green, 20.f );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The master of the train

EMultipleUnitControl AKRLocomotive::GetMultipleUnitRole() const
{
	const AKRLocomotive* const Master = mTrain ? mTrain->GetMultipleUnitMaster() : nullptr;
	if( !Master )
	{
		return EMultipleUnitControl::MUC_Disabled;
	}
	return Master == this ? EMultipleUnitControl::MUC_Master : EMultipleUnitControl::MUC_Slave;
}

// A locomotive without a train accepts input, as there is no train to forbid it.
bool AKRLocomotive::IsInputEnabled() const { return !mTrain || !mTrain->IsInputDisabled(); }

// Returns whether the train accepted this locomotive. Clients, and locomotives without a train,
// get false and change nothing.
bool AKRLocomotive::SetMultipleUnitControlMaster( bool force )
{
	if( !HasAuthority() || !mTrain )
	{
		return false;
	}
	const bool IsSet = mTrain->SetMultipleUnitMaster( this, force );
	UE_LOG( LogRailroad, Log, TEXT( "%s::SetMultipleUnitControlMaster, %s%sset to master." ), *GetName(), IsSet ? TEXT( "was " ) : TEXT( "was NOT " ),
		force ? TEXT( "forcefully " ) : TEXT( "" ) );
	return IsSet;
}

bool AKRLocomotive::CanSetTrainMultipleUnitMaster() const { return HasAuthority() && mTrain && mTrain->CanSetMultipleUnitMaster( this ); }

// Only the present master can give up its role, so a slave can't take control away from another
// locomotive by this call.
void AKRLocomotive::ClearMultipleUnitControlMaster()
{
	if( !HasAuthority() || !mTrain )
	{
		return;
	}
	if( const EMultipleUnitControl Role = GetMultipleUnitRole(); Role != EMultipleUnitControl::MUC_Master )
	{
		UE_LOG( LogRailroad, Log, TEXT( "%s::ClearMultipleUnitControlMaster failed, current is not 'Master', current is '%s'." ), *GetName(),
			*UEnum::GetDisplayValueAsText( Role ).ToString() );
		return;
	}
	UE_LOG( LogRailroad, Log, TEXT( "%s::ClearMultipleUnitControlMaster, success." ), *GetName() );
	mTrain->SetMultipleUnitMaster( nullptr, true );
}

// ---------------------------------------------------------------------------------------------------------------------
// Power

float AKRLocomotive::CalcConsumption( float fraction ) const
{
	return mPowerConsumption.IsValid() ? FMath::Lerp( mPowerConsumption.Min, mPowerConsumption.Max, fraction ) : 0.f;
}

void AKRLocomotive::SetPowerConsumption( float fraction ) { mPowerInfo->SetTargetConsumption( CalcConsumption( fraction ) ); }

// Unlike consumption this starts from zero, so a locomotive that doesn't brake feeds nothing back.
void AKRLocomotive::SetPowerRegeneration( float fraction ) { mPowerInfo->SetBaseProduction( fraction * mPowerConsumption.Max ); }

void AKRLocomotive::UpdatePower()
{
	if( HasAuthority() )
	{
		// The headlights depend on the power, but they need to be worked out again only when it
		// comes or goes.
		if( mHasPower != mPowerInfo->HasPower() )
		{
			mHasPower = mPowerInfo->HasPower();
			UpdateHeadlightsMode();
		}
		const float MaxEffort = mVehicleMovement->GetMaxTractiveEffort();
		// Uses the force before the power factor is applied, which is what the controls demand and
		// not what the motors deliver. A force of -250 with a maximum of 500 asks for a fraction
		// of 0.5, since driving backwards costs as much. The test of MaxEffort prevents a division
		// by zero.
		SetPowerConsumption( mHasPower && MaxEffort > 0.f ? FMath::Abs( mVehicleMovement->GetRawTractiveForce() ) / MaxEffort : 0.f );
		SetPowerRegeneration( mHasPower ? mVehicleMovement->GetRegenerativePowerFactor() : 0.f );
	}
	// Clients get here with the replicated mHasPower, so their movement uses the server's answer.
	mVehicleMovement->SetHasPower( mHasPower );
}

// ---------------------------------------------------------------------------------------------------------------------
// Headlights

void AKRLocomotive::UpdateHeadlightsMode()
{
	if( HasAuthority() )
	{
		mHeadlightMode = CalcHeadlightMode();
	}
	// Unreal doesn't run C++ notifies on the machine that sets the value, so the server has to
	// call it itself. A client applies the last mode it received.
	OnRep_HeadlightMode();
}

ELocomotiveHeadlightsMode AKRLocomotive::CalcHeadlightMode() const
{
	const AKRLocomotive* const Master = mHasPower && mTrain ? mTrain->GetMultipleUnitMaster() : nullptr;
	// The master is lit even with a vehicle at its front. Any other locomotive needs a free front
	// end, or it would shine at its neighbour.
	if( !Master || ( Master != this && IsValid( mCoupledVehicleFront ) ) )
	{
		return ELocomotiveHeadlightsMode::LHM_Off;
	}
	// A locomotive that faces against its master looks backwards along the train. One at the rear
	// end, turned round, therefore shows taillights.
	return mIsOrientationReversed == Master->mIsOrientationReversed ? ELocomotiveHeadlightsMode::LHM_On : ELocomotiveHeadlightsMode::LHM_Taillights;
}

void AKRLocomotive::OnRep_HeadlightMode()
{
	// The mode is the index, so mHeadlightModes needs an entry for each value of the enum. A light
	// or beam that the locomotive doesn't have is passed over.
	const FHeadlightParams& Params = mHeadlightModes[ int32( mHeadlightMode ) ];
	if( USpotLightComponent* const Light = FindComponentByClass<USpotLightComponent>() )
	{
		Light->SetIntensity( Params.Intensity );
		Light->SetLightColor( Params.Color );
	}
	if( UStaticMeshComponent* const Beam = FindObjectFast<UStaticMeshComponent>( this, TEXT( "SpotlightBeam" ) ) )
	{
		Beam->SetHiddenInGame( !Params.ShowBeam, true );
		// Hands the colour to the beam's material in the slots 0 to 2 of its custom primitive
		// data.
		Beam->SetCustomPrimitiveDataVector3( 0, FVector( Params.Color.R, Params.Color.G, Params.Color.B ) );
	}
}

void AKRLocomotive::GainedSignificance_Implementation()
{
	Super::GainedSignificance_Implementation();
	// Waits for the next tick, so that the lights are set after the base implementation has done
	// its work.
	GetWorldTimerManager().SetTimerForNextTick( this, &AKRLocomotive::OnRep_HeadlightMode );
}
