/*
 * Produces power that rises and falls along a curve while the generator sits on a geyser. Binding
 * a resource occupies it, picks the curve by the geyser's purity and derives the lowest and
 * highest output from it. The current output follows from the server's clock and a cycle offset,
 * so server and clients reach the same value without sending it constantly.
 */
#include "Buildables/KRBuildableGeneratorGeoThermal.h"

#include "Buildables/KRResourceBinding.h"
#include "Curves/CurveFloat.h"
#include "Engine/World.h"
#include "GameFramework/GameStateBase.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRPowerInfoComponent.h"
#include "Resources/KRResourceNodeGeyser.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableGeneratorGeoThermal )

void AKRBuildableGeneratorGeoThermal::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( AKRBuildableGeneratorGeoThermal, mExtractableResource, COND_InitialOnly );
	// Clients need the offset to find the same point of the curve as the server.
	DOREPLIFETIME_CONDITION( AKRBuildableGeneratorGeoThermal, mVariablePowerProductionCycleOffset, COND_InitialOnly );
	DOREPLIFETIME( AKRBuildableGeneratorGeoThermal, mPowerOutputCurve );
	DOREPLIFETIME( AKRBuildableGeneratorGeoThermal, mMinPowerProduction );
	DOREPLIFETIME( AKRBuildableGeneratorGeoThermal, mMaxPowerProduction );
}

void AKRBuildableGeneratorGeoThermal::BeginPlay()
{
	Super::BeginPlay();
	if( HasAuthority() )
	{
		// Zero counts as not drawn yet, and an offset that is already set is kept. The random
		// start keeps several generators from peaking together.
		if( mVariablePowerProductionCycleOffset == 0.f )
		{
			mVariablePowerProductionCycleOffset = FMath::FRand() * mVariablePowerProductionCycleLength;
		}
		OnExtractableResourceSet();
	}
}

void AKRBuildableGeneratorGeoThermal::Destroyed()
{
	if( KRResourceBinding::MustReleaseWhenDestroyed( *this ) )
	{
		KRResourceBinding::Release( mExtractableResource );
	}
	Super::Destroyed();
}

void AKRBuildableGeneratorGeoThermal::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );
	if( !KRResourceBinding::RestoreAfterLoad( mExtractableResource, mExtractResourceNode ) )
	{
		UE_LOG( LogFactory, Warning, TEXT( "%s  : No specified extractable resource interface and could not be infer resource from node." ), *GetName() );
	}
	if( AKRResourceNodeGeyser* const Geyser = Cast<AKRResourceNodeGeyser>( mExtractableResource.Get() ) )
	{
		// Puts the generator back on the geyser's list after a load. AddUnique allows for it being
		// there already.
		Geyser->mAttachedGeoThermals.AddUnique( this );
	}
}

void AKRBuildableGeneratorGeoThermal::SetExtractableResource( TScriptInterface<IKRExtractableResourceInterface> resource )
{
	KRResourceBinding::Bind( mExtractableResource, resource );
	OnExtractableResourceSet();
}

void AKRBuildableGeneratorGeoThermal::ForgetExtractableResource()
{
	// The geyser can be reached only through mExtractableResource, so the entry must be removed
	// before the reference is cleared.
	if( AKRResourceNodeGeyser* const Geyser = Cast<AKRResourceNodeGeyser>( mExtractableResource.Get() ) )
	{
		Geyser->mAttachedGeoThermals.Remove( this );
	}
	mExtractableResource = nullptr;
}

void AKRBuildableGeneratorGeoThermal::OnExtractableResourceSet()
{
	// Any resource is occupied, but only a geyser gives a curve. Without a curve,
	// CalculateCurrentPowerProduction returns 0.
	KRResourceBinding::Occupy( mExtractableResource );
	const AKRResourceNodeGeyser* const Geyser = Cast<AKRResourceNodeGeyser>( mExtractableResource.Get() );
	if( !Geyser )
	{
		return;
	}

	mPowerOutputCurve = GetDefault<UKRResourceSettings>()->mGeyserPowerOutputCurves.FindRef( Geyser->GetResoucePurity() ).LoadSynchronous();
	if( !mPowerOutputCurve )
	{
		UE_LOG( LogFactory, Error, TEXT( "%s: No valid power-output curve. Probably because no valid curve has been set for purity %s" ), *GetFullName(),
			*StaticEnum<EResourcePurity>()->GetNameStringByValue( static_cast<int64>( Geyser->GetResoucePurity() ) ) );
		return;
	}
	float Lowest = 0.f;
	float Highest = 0.f;
	// The extremes of the curve go through the same conversion as the current output, so the range
	// shown fits what is produced.
	mPowerOutputCurve->GetValueRange( Lowest, Highest );
	mMinPowerProduction = CalculatePowerProduction( Lowest );
	mMaxPowerProduction = CalculatePowerProduction( Highest );
}

float AKRBuildableGeneratorGeoThermal::CalculateCurrentPowerProduction() const
{
	const AGameStateBase* const GameState = GetWorld() ? GetWorld()->GetGameState() : nullptr;
	if( !mPowerOutputCurve || !GameState )
	{
		return 0.f;
	}
	// With a cycle length of 60, an offset of 15 and a server time of 120, 135 / 60 gives 2.25
	// cycles. Frac drops the whole ones, and the curve is read at 0.25, so its time axis runs from
	// 0 to 1.
	const float Cycles = static_cast<float>( mVariablePowerProductionCycleOffset + GameState->GetServerWorldTimeSeconds() )
		/ mVariablePowerProductionCycleLength;
	return CalculatePowerProduction( mPowerOutputCurve->GetFloatValue( FMath::Frac( Cycles ) ) );
}

void AKRBuildableGeneratorGeoThermal::SetPowerProduction( float megawatts )
{
	mPowerProduction = megawatts;
	if( mPowerInfo )
	{
		mPowerInfo->SetBaseProduction( megawatts );
	}
}

void AKRBuildableGeneratorGeoThermal::Factory_Tick( float dt )
{
	Super::Factory_Tick( dt );
	// A client works out the output for itself, as the value is not among the properties
	// registered above.
	if( !HasAuthority() && IsProducing() )
	{
		UpdatePowerProduction();
	}
}
