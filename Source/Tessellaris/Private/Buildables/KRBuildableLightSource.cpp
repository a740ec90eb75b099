/*
 * Runs a lamp whose light depends on its switch, its power and, if so set, the time of day. The
 * server owns these states, and each change there updates the power demand where it matters, calls
 * the matching OnRep function by hand and wakes the actor from net dormancy. Clients receive the
 * values and enter through the same OnRep functions, so both sides share one path to the visuals.
 * That path ends in UpdateMeshDataAndHandles, which passes the lit state and the colour on to
 * rendering. Colours come from a shared palette, and the settings store only a slot index.
 */
#include "Buildables/KRBuildableLightSource.h"

#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRGameState.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRLightSourceClipboard.h"
#include "Power/KRPowerCircuit.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Rendering/KRBackgroundThread.h"
#include "Rendering/PoolRoot.h"
#include "World/KRTimeSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableLightSource )

AKRBuildableLightSource::AKRBuildableLightSource( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mPowerInfo = CreateDefaultSubobject<UKRPowerInfoComponent>( TEXT( "PowerInfo" ) );
}

void AKRBuildableLightSource::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableLightSource, mIsEnabled );
	DOREPLIFETIME( AKRBuildableLightSource, mLightControlData );
	DOREPLIFETIME( AKRBuildableLightSource, mHasPower );
	DOREPLIFETIME( AKRBuildableLightSource, mIsDay );
}

void AKRBuildableLightSource::BeginPlay()
{
	Super::BeginPlay();

	// A client has shown the replicated values already, but without the colour.
	UpdateCurrentLightColor();
	UpdateMeshDataAndHandles();
	if( !HasAuthority() )
	{
		return;
	}
	mPowerInfo->SetMaximumTargetConsumption( mPowerConsumption );
	UpdatePowerConsumption();
	for( UKRPowerConnectionComponent* Connection : TInlineComponentArray<UKRPowerConnectionComponent*>( this ) )
	{
		Connection->SetPowerInfo( mPowerInfo );
	}
	mPowerInfo->mOnHasPowerChanged.AddUObject( this, &AKRBuildableLightSource::OnHasPowerChanged );
	// The delegate reports changes only, so the present state is taken over by hand, in case the
	// power was on before the binding.
	OnHasPowerChanged( mPowerInfo );
	if( mLightControlData.IsTimeOfDayAware )
	{
		SetFollowsTimeOfDay( true );
	}
}

void AKRBuildableLightSource::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Listeners are removed only when the lamp itself is destroyed, not when the world is torn
	// down or the level unloads.
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		if( mLightControlData.IsTimeOfDayAware )
		{
			SetFollowsTimeOfDay( false );
		}
		mPowerInfo->mOnHasPowerChanged.Clear();
	}
	Super::EndPlay( endPlayReason );
}

// ---------------------------------------------------------------------------------------------------------------------
// Settings

void AKRBuildableLightSource::SetLightEnabled( bool isEnabled )
{
	// Clients cannot switch the lamp here, and setting the same state again causes neither network
	// traffic nor a broadcast.
	if( HasAuthority() && mIsEnabled != isEnabled )
	{
		mIsEnabled = isEnabled;
		UpdatePowerConsumption();
		FlushNetDormancy();
		OnRep_IsEnabled();
	}
}

void AKRBuildableLightSource::OnRep_IsEnabled()
{
	UpdateMeshDataAndHandles();
	OnBuildableLightSourceStateChanged.Broadcast( mIsEnabled );
}

void AKRBuildableLightSource::SetLightControlData( const FLightSourceControlData& data )
{
	if( !HasAuthority() || mLightControlData.Equals( data ) )
	{
		return;
	}
	if( mLightControlData.IsTimeOfDayAware != data.IsTimeOfDayAware )
	{
		// This compares old and new settings, so it must come before the assignment. Following the
		// day may already set the power demand from the old settings, which is why the demand is
		// set once more below.
		SetFollowsTimeOfDay( data.IsTimeOfDayAware );
	}
	mLightControlData = data;
	UpdatePowerConsumption();
	OnRep_LightControlData();
	OnLightControlDataSet( mLightControlData );
	FlushNetDormancy();
}

void AKRBuildableLightSource::OnRep_LightControlData()
{
	// The colour must be looked up first, because the mesh update writes mCurrentLightColor into
	// the customization data.
	UpdateCurrentLightColor();
	UpdateMeshDataAndHandles();
}

// ---------------------------------------------------------------------------------------------------------------------
// Power and daylight

void AKRBuildableLightSource::UpdatePowerConsumption() { mPowerInfo->SetTargetConsumption( ShouldLightBeOn() ? mPowerConsumption : 0.f ); }

bool AKRBuildableLightSource::HasSufficientPowerConnection() const
{
	const UKRPowerCircuit* const Circuit = mPowerInfo->GetPowerCircuit();
	// A missing circuit, a triggered fuse and a circuit without power all count as insufficient.
	return Circuit && !Circuit->IsFuseTriggered() && Circuit->HasPower();
}

void AKRBuildableLightSource::OnHasPowerChanged( UKRPowerInfoComponent* powerInfo )
{
	// The replicated copy in mHasPower changes only on a real difference, so repeated reports do
	// not refresh the visuals or wake the actor.
	if( mHasPower != powerInfo->HasPower() )
	{
		mHasPower = powerInfo->HasPower();
		OnRep_HasPower();
		FlushNetDormancy();
	}
}

void AKRBuildableLightSource::SetFollowsTimeOfDay( bool follows )
{
	AKRTimeOfDaySubsystem* const TimeOfDay = AKRTimeOfDaySubsystem::Get( GetWorld() );
	if( !TimeOfDay )
	{
		return;
	}
	if( follows )
	{
		// The unique variant keeps a second call from registering the lamp twice. The state is
		// then applied at once, since the delegate would not fire before the next change between
		// day and night.
		TimeOfDay->mOnDayStateDelegate.AddUniqueDynamic( this, &AKRBuildableLightSource::OnTimeOfDayChanged );
		OnTimeOfDayChanged( TimeOfDay->IsDay() );
	}
	else
	{
		TimeOfDay->mOnDayStateDelegate.RemoveDynamic( this, &AKRBuildableLightSource::OnTimeOfDayChanged );
	}
}

void AKRBuildableLightSource::OnTimeOfDayChanged( bool isDay )
{
	if( mIsDay != isDay )
	{
		mIsDay = isDay;
		UpdatePowerConsumption();
		OnRep_IsDay();
		FlushNetDormancy();
	}
}

void AKRBuildableLightSource::OnRep_IsDay()
{
	UpdateMeshDataAndHandles();
	OnTimeOfDayChangedEvent( mIsDay );
}

// ---------------------------------------------------------------------------------------------------------------------
// Appearance

void AKRBuildableLightSource::UpdateCurrentLightColor()
{
	// Without the subsystem the previous colour stays in place.
	if( const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		mCurrentLightColor = Buildables->GetBuildableLightColorSlot( mLightControlData.ColorSlotIndex );
	}
}

void AKRBuildableLightSource::OnLightColorSlotsUpdated( const TArray<FLinearColor>& colors )
{
	const int32 Slot = mLightControlData.ColorSlotIndex;
	// A slot outside the palette gives black: slot 7 of 5 colours is not read past the end.
	const FLinearColor Color = colors.IsValidIndex( Slot ) ? colors[ Slot ] : FLinearColor::Black;
	// A palette change matters only to lamps whose own slot changed, and the tolerance ignores
	// rounding noise.
	if( !Color.Equals( mCurrentLightColor, UE_KINDA_SMALL_NUMBER ) )
	{
		mCurrentLightColor = Color;
		UpdateMeshDataAndHandles();
		OnLightControlDataSet( mLightControlData );
	}
}

void AKRBuildableLightSource::UpdateMeshDataAndHandles()
{
	// A hidden actor gives up its light here even when it counts as lit, while OnUpdateMeshInfo
	// below still gets the plain lit state.
	FKRBackgroundThread::UpdateItemStateViaHandle( *this, IsLit() && !IsHidden() );
	APoolRoot::SetFlag( this, EPoolInstanceFlags::Dirty_ColorState | EPoolInstanceFlags::Dirty_EnvironmentContext );
	// On a client the game state arrives by replication and may still be missing. The
	// customization is then left out, and a later call has to supply it.
	if( GetWorld()->GetGameState<AKRGameState>() )
	{
		ApplyHasPowerCustomData();
		// The colour goes into a copy, so this step does not itself write to the lamp's own
		// customization. It replaces the extra data with the three channels and drops alpha.
		FFactoryCustomizationData Customization = mCustomizationData;
		Customization.ExtraData = { mCurrentLightColor.R, mCurrentLightColor.G, mCurrentLightColor.B };
		SetCustomizationData_Native( Customization );
	}
	OnUpdateMeshInfo( IsLit() );
}

void AKRBuildableLightSource::OnBuildEffectFinished()
{
	Super::OnBuildEffectFinished();
	UpdateMeshDataAndHandles();
}

bool AKRBuildableLightSource::GetPoolHandleInitialState() const
{
	// The subsystem is asked directly, because mIsDay may not have been set or replicated yet.
	const AKRTimeOfDaySubsystem* const TimeOfDay = mLightControlData.IsTimeOfDayAware ? AKRTimeOfDaySubsystem::Get( GetWorld() ) : nullptr;
	// Daylight counts only for a lamp that follows the time of day. An enabled, powered lamp of
	// that kind starts dark by day and lit at night; if the subsystem is missing, it is treated as
	// night.
	return mIsEnabled && mHasPower && !( TimeOfDay && TimeOfDay->IsDay() );
}

// ---------------------------------------------------------------------------------------------------------------------
// The clipboard

UKRFactoryClipboardSettings* AKRBuildableLightSource::CopySettings_Implementation() { return UKRLightSourceClipboardSettings::Create( mLightControlData ); }

TSubclassOf<UObject> AKRBuildableLightSource::GetClipboardMappingClass_Implementation() { return UKRLightSourceClipboardSettings::StaticClass(); }

bool AKRBuildableLightSource::PasteSettings_Implementation( UKRFactoryClipboardSettings* settings )
{
	// The cast also turns null into a refusal, so settings of another kind change nothing.
	const UKRLightSourceClipboardSettings* const LightSettings = Cast<UKRLightSourceClipboardSettings>( settings );
	if( !LightSettings )
	{
		return false;
	}
	if( HasAuthority() )
	{
		SetLightControlData( LightSettings->mLightSourceControlData );
	}
	else if( UKRLightSourceClipboardRCO* const RemoteCalls = UKRClipboardRCO::FindForLocalPlayer<UKRLightSourceClipboardRCO>( GetWorld() ) )
	{
		RemoteCalls->Server_PasteSettingsBuildableLight( this, LightSettings->mLightSourceControlData );
	}
	// True means that the settings were of the right kind. On a client they have at most been sent
	// to the server, and the visible change comes back by replication.
	return true;
}
