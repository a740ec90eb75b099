/*
 * Mirrors the charge and flow of a grid battery into replicated properties and drives the
 * indicators on the mesh. The battery info holds the live values. Each producing tick copies them,
 * derives a status and a level, and posts these to the game thread when they differ from the last
 * ones posted. There UpdateProperties stores them and runs the notifies, which clients run through
 * replication. The posted pair belongs to the factory side and can be ahead of the replicated pair
 * for a while.
 */
#include "Buildables/KRBuildablePowerStorage.h"

#include "KRGameThread.h"
#include "Net/UnrealNetwork.h"
#include "Power/KRBatteryInfo.h"
#include "Power/KRPowerInfoComponent.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePowerStorage )

/** The names of the conditionally replicated properties. */
namespace PowerStorageProperty
{
	static const FName PowerInput = TEXT( "mPowerInput" );
	static const FName PowerStore = TEXT( "mPowerStore" );
}

AKRBuildablePowerStorage::AKRBuildablePowerStorage( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mInteractionRegisterPlayerWithCircuit = true;

	mMeshMesh = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( TEXT( "MainMesh" ) );
	mMeshMesh->SetupAttachment( RootComponent );
}

void AKRBuildablePowerStorage::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePowerStorage, mBatteryStatus );
	DOREPLIFETIME( AKRBuildablePowerStorage, mIndicatorLevel );
}

void AKRBuildablePowerStorage::GetConditionalReplicatedProps( TArray<FKRCondReplicatedProperty>& outProps ) const
{
	Super::GetConditionalReplicatedProps( outProps );
	outProps.Emplace( StaticClass(), PowerStorageProperty::PowerInput );
	outProps.Emplace( StaticClass(), PowerStorageProperty::PowerStore );
}

void AKRBuildablePowerStorage::BeginPlay()
{
	Super::BeginPlay();
	ShowStatus(); // No OnRep_Status comes for the status that a new storage has.
	if( !HasAuthority() || !mPowerInfo )
	{
		return;
	}
	// A charge outside the range would give a negative time until full or a level beyond the top.
	mPowerStore = FMath::Clamp( mPowerStore, 0.f, mPowerStoreCapacity );
	// Creates what GetBatteryInfo is asked for next, so the order matters.
	mPowerInfo->InitializeBatteryInfo( mPowerStoreCapacity, mPowerInputCapacity );
	mBatteryInfo = mPowerInfo->GetBatteryInfo();
	if( mBatteryInfo )
	{
		mBatteryInfo->mPowerStore = mPowerStore;
		mBatteryInfo->mIsActive = IsProducing();
	}
	// The first values are applied directly and recorded as posted, so the first tick posts only
	// if something has changed since.
	mPostedIndicatorLevel = CalculateIndicatorLevel();
	UpdateProperties( mPostedBatteryStatus, mPostedIndicatorLevel );
}

void AKRBuildablePowerStorage::PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PreSaveGame_Implementation( saveVersion, gameVersion );
	if( mBatteryInfo )
	{
		// The mirror moves only in producing ticks and skips tiny changes, so it is brought up to
		// the battery's charge before saving.
		MirrorValue( mPowerStore, mBatteryInfo->mPowerStore, PowerStorageProperty::PowerStore );
	}
}

bool AKRBuildablePowerStorage::IsOnCircuit() const { return mPowerInfo && mPowerInfo->IsConnected(); }

EProductionStatus AKRBuildablePowerStorage::GetProductionIndicatorStatus() const
{
	if( IsProducing() )
	{
		return EProductionStatus::IS_PRODUCING;
	}
	// Standby needs a circuit: a paused storage that is not connected shows an error.
	return IsProductionPaused() && IsOnCircuit() ? EProductionStatus::IS_STANDBY : EProductionStatus::IS_ERROR;
}

// Missing charge divided by input gives hours, and 3600 turns them into seconds. With a capacity
// of 100, a charge of 40 and an input of 20, that is 3 hours or 10800. Zero means that it is not
// charging.
float AKRBuildablePowerStorage::GetTimeUntilFull() const { return mPowerInput > 0.f ? ( mPowerStoreCapacity - mPowerStore ) / mPowerInput * 3600.f : 0.f; }

// A negative input means discharging. A charge of 40 at -20 lasts 2 hours, so 7200.
float AKRBuildablePowerStorage::GetTimeUntilEmpty() const { return mPowerInput < 0.f ? mPowerStore / -mPowerInput * 3600.f : 0.f; }

// ---------------------------------------------------------------------------------------------------------------------
// The factory tick

void AKRBuildablePowerStorage::Factory_StartProducing()
{
	if( mBatteryInfo )
	{
		mBatteryInfo->mIsActive = true;
	}
	Super::Factory_StartProducing();
}

void AKRBuildablePowerStorage::Factory_StopProducing()
{
	if( mBatteryInfo )
	{
		mBatteryInfo->mIsActive = false;
	}
	MirrorValue( mPowerInput, 0.f, PowerStorageProperty::PowerInput );
	// Only the status changes. The level stays at the last one posted.
	UpdatePropertiesOnGameThread( EBatteryStatus::BS_Idle, mPostedIndicatorLevel );
	Super::Factory_StopProducing();
}

void AKRBuildablePowerStorage::Factory_TickProducing( float dt )
{
	if( mBatteryInfo )
	{
		// Both mirrors are updated first, because the status and the level are calculated from
		// them and not from the battery.
		MirrorValue( mPowerStore, mBatteryInfo->mPowerStore, PowerStorageProperty::PowerStore );
		MirrorValue( mPowerInput, IsOnCircuit() ? mBatteryInfo->mPowerInput : 0.f, PowerStorageProperty::PowerInput );
		UpdatePropertiesOnGameThread( CalculateStatus(), CalculateIndicatorLevel() );
	}
	Super::Factory_TickProducing( dt );
}

void AKRBuildablePowerStorage::MirrorValue( float& stored, float value, FName propertyName )
{
	// The last small step to zero or to the capacity counts too, or the battery would never show as idle, empty or full.
	constexpr float SmallestChange = 0.0001f;
	// With a capacity of 100, a step from 99.99995 to 100 is below the threshold but is still
	// copied, as CalculateStatus compares for equality. The name passed in must belong to the
	// field passed as stored, or the wrong property is marked dirty.
	const bool IsAtLimit = value == 0.f || value == mPowerStoreCapacity;
	if( IsAtLimit ? stored != value : FMath::Abs( value - stored ) >= SmallestChange )
	{
		stored = value;
		mPropertyReplicator.MarkPropertyDirty( propertyName );
	}
}

EBatteryStatus AKRBuildablePowerStorage::CalculateStatus() const
{
	if( !IsOnCircuit() )
	{
		return EBatteryStatus::BS_Idle;
	}
	// Flow goes before charge: a full battery that is being drained shows power going out, not
	// full.
	if( mPowerInput != 0.f )
	{
		return mPowerInput > 0.f ? EBatteryStatus::BS_PowerIn : EBatteryStatus::BS_PowerOut;
	}
	if( mPowerStore == mPowerStoreCapacity )
	{
		return EBatteryStatus::BS_IdleFull;
	}
	return mPowerStore == 0.f ? EBatteryStatus::BS_IdleEmpty : EBatteryStatus::BS_Idle;
}

uint8 AKRBuildablePowerStorage::CalculateIndicatorLevel() const
{
	if( mIndicatorLevelMax <= 0 || mPowerStoreCapacity <= 0.f )
	{
		return 0;
	}
	// Rounds up, so a storage with any charge shows at least one step. With a capacity of 100 and
	// 10 levels, a charge of 1 gives level 1 and 95 gives 10. The minimum below catches a rounding
	// error above the top.
	const int32 Level = FMath::CeilToInt( mPowerStore / ( mPowerStoreCapacity / mIndicatorLevelMax ) );
	return static_cast<uint8>( FMath::Min<int32>( Level, mIndicatorLevelMax ) );
}

void AKRBuildablePowerStorage::UpdatePropertiesOnGameThread( EBatteryStatus status, uint8 indicatorLevel )
{
	// Compared with what was last posted, because the replicated pair lags until the game thread
	// has run the post, and the same change would be posted again.
	if( status != mPostedBatteryStatus || indicatorLevel != mPostedIndicatorLevel )
	{
		mPostedBatteryStatus = status;
		mPostedIndicatorLevel = indicatorLevel;
		// The values are captured by copy, so a later tick cannot alter a post that is still
		// waiting.
		KRGameThread::Post( this, [ status, indicatorLevel ]( AKRBuildablePowerStorage& storage ) { storage.UpdateProperties( status, indicatorLevel ); } );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The indicators

void AKRBuildablePowerStorage::UpdateProperties( EBatteryStatus status, uint8 indicatorLevel )
{
	if( mBatteryStatus != status )
	{
		mBatteryStatus = status;
		// Called by hand, as replication runs the notify on clients only.
		OnRep_Status();
	}
	if( mIndicatorLevel != indicatorLevel )
	{
		mIndicatorLevel = indicatorLevel;
		OnRep_IndicatorLevel();
	}
}

void AKRBuildablePowerStorage::OnRep_Status()
{
	StatusChanged( mBatteryStatus );
	// Kept apart from StatusChanged, so that BeginPlay can set the material without raising that
	// event.
	ShowStatus();
}

void AKRBuildablePowerStorage::ShowStatus()
{
	// The material reads 0 as discharging, 1 as idle and 2 as charging.
	const float ValueUnlessCharging = mBatteryStatus == EBatteryStatus::BS_PowerOut ? 0.f : 1.f;
	// The full and empty idle states read as plain idle here, so both give 1.
	mMeshMesh->SetCustomDataFloat( mStatusPrimitiveID, mBatteryStatus == EBatteryStatus::BS_PowerIn ? 2.f : ValueUnlessCharging );
}

void AKRBuildablePowerStorage::OnRep_IndicatorLevel()
{
	IndicatorLevelChanged( mIndicatorLevel );
	// The material gets a fraction, so level 3 of 10 gives 0.3. Without any levels it gets zero
	// instead of a division by zero.
	mMeshMesh->SetCustomDataFloat( mChargePrimitiveID, mIndicatorLevelMax > 0 ? static_cast<float>( mIndicatorLevel ) / mIndicatorLevelMax : 0.f );
}
