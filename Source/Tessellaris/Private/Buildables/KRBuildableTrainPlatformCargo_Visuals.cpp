/*
 * Plays the look of a transfer: a container is visible on the platform or on the docked wagon, and
 * a timer hands it from one to the other midway. On clients, the docking status drives this
 * through OnRep_UpdateDockingStatus, which starts the sequences and ends them in
 * ShowEndOfTransfer. There the wagon's mesh is matched to its real cargo, unless mIsFullUnload
 * says that the swap has settled it.
 */
#include "Animation/AnimInstance.h"
#include "Buildables/KRBuildableTrainPlatformCargo.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Railroad/KRFreightWagon.h"
#include "TimerManager.h"

void AKRBuildableTrainPlatformCargo::PlayLoading()
{
	AKRFreightWagon* const Wagon = Cast<AKRFreightWagon>( mDockedRailroadVehicle );
	if( Wagon && Wagon->GetFreightCargoType() == EFreightCargoType::FCT_NONE )
	{
		Wagon->SetTransitoryCargoType( mFreightCargoType );
	}
	// Only a full load shows a container being handed over. After a partial one, the wagon's mesh
	// is matched to its cargo at the end.
	if( mIsFullLoad )
	{
		SetPlatformCargoContainerVisible( true );
		StartSwapTimer( mTimeToSwapLoadVisibility );
	}
	OnBeginLoadSequence();
}

void AKRBuildableTrainPlatformCargo::PlayUnloading()
{
	SetPlatformCargoContainerVisible( false );
	StartSwapTimer( mTimeToSwapUnloadVisibility );
	OnBeginUnloadSequence();
}

void AKRBuildableTrainPlatformCargo::StartSwapTimer( float delay )
{
	// A timer with a delay of zero would be cleared instead of set, so the delay is kept above
	// zero.
	GetWorldTimerManager().SetTimer(
		mSwapCargoVisibilityTimerHandle, this, &AKRBuildableTrainPlatformCargo::SwapCargoContainerVisibility, FMath::Max( delay, UE_KINDA_SMALL_NUMBER ) );
}

void AKRBuildableTrainPlatformCargo::SwapCargoContainerVisibility()
{
	AKRFreightWagon* const Wagon = Cast<AKRFreightWagon>( mDockedRailroadVehicle );
	// The vehicle may be gone when the timer fires. The platform's own container is still switched
	// below.
	if( IsValid( Wagon ) )
	{
		if( mIsInLoadMode && HasAuthority() )
		{
			Wagon->KillOverlappedCharacters();
		}
		Wagon->SetCargoMeshVisibility( mIsInLoadMode );
		MatchVisualsOfCargoContainerToTrain();
	}
	SetPlatformCargoContainerVisible( !mIsInLoadMode );
}

void AKRBuildableTrainPlatformCargo::MatchContainersToCargo()
{
	SetPlatformCargoContainerVisible( false );
	if( AKRFreightWagon* const Wagon = Cast<AKRFreightWagon>( mDockedRailroadVehicle ); IsValid( Wagon ) )
	{
		Wagon->MatchCargoMeshToCargo();
		// The flag survives only if the wagon really ended up empty.
		mIsFullUnload = mIsFullUnload && Wagon->GetFreightInventory()->IsEmpty();
	}
}

void AKRBuildableTrainPlatformCargo::SetPlatformCargoContainerVisible( bool isVisible )
{
	if( mCargoMeshComponent && mCargoMeshComponent->IsVisible() != isVisible )
	{
		mCargoMeshComponent->SetVisibility( isVisible, true );
	}
}

void AKRBuildableTrainPlatformCargo::MatchVisualsOfCargoContainerToTrain()
{
	if( mCargoMeshComponent && IsValid( mDockedRailroadVehicle ) )
	{
		UKRBlueprintFunctionLibrary::ApplyCustomizationPrimitiveData( this, mDockedRailroadVehicle->GetCustomizationData_Native(), 0, mCargoMeshComponent );
	}
}

void AKRBuildableTrainPlatformCargo::ForceUpdateAnimInstance()
{
	constexpr float Step = 0.033f;
	for( USkeletalMeshComponent* const Mesh : mCachedSkeletalMeshes )
	{
		if( UAnimInstance* const Animation = IsValid( Mesh ) ? Mesh->GetAnimInstance() : nullptr )
		{
			// Advances the animation now rather than at its next regular update.
			Animation->UpdateAnimation( Step, false, UAnimInstance::EUpdateAnimationFlag::ForceParallelUpdate );
		}
	}
}

// --- Clients ---

void AKRBuildableTrainPlatformCargo::OnRep_UpdateDockingStatus()
{
	using enum ETrainPlatformDockingStatus;
	const auto Log = []( const TCHAR* status ) { UE_LOG( LogRailroad, Log, TEXT( "CLIENT - Update Docking Sequence : %s" ), status ); };
	AKRFreightWagon* const Wagon = Cast<AKRFreightWagon>( mDockedRailroadVehicle );
	switch( mPlatformDockingStatus )
	{
	case ETPDS_None:
		Log( TEXT( "None." ) );
		// Replication can skip intermediate states, so Complete may not have been seen. The end is
		// then shown here, with the remembered wagon, since the docked vehicle may already be
		// cleared.
		if( !mRanCompleteBeforeNone )
		{
			ShowEndOfTransfer( mLastDockedFreight.Get() );
		}
		mLastDockedFreight = nullptr;
		mRanCompleteBeforeNone = false;
		break;
	case ETPDS_WaitingToStart: Log( TEXT( "WaitingToStart." ) ); break;
	case ETPDS_Loading:
		Log( TEXT( "Loading" ) );
		mLastDockedFreight = Wagon;
		PlayLoading();
		break;
	case ETPDS_Unloading:
		Log( TEXT( "UnLoading" ) );
		mLastDockedFreight = Wagon;
		PlayUnloading();
		break;
	case ETPDS_WaitingForTransfer:
		Log( TEXT( "WaitingForTransfer" ) );
		SetPlatformCargoContainerVisible( false );
		break;
	case ETPDS_Complete:
		Log( TEXT( "Complete" ) );
		mRanCompleteBeforeNone = true;
		ShowEndOfTransfer( Wagon );
		ForceUpdateAnimInstance();
		break;
	default: break;
	}
}

void AKRBuildableTrainPlatformCargo::ShowEndOfTransfer( AKRFreightWagon* wagon )
{
	SetPlatformCargoContainerVisible( false );
	// After a full unload the wagon's mesh is left to SwapCargoContainerVisibility, which hides
	// it.
	if( IsValid( wagon ) && !mIsFullUnload )
	{
		wagon->MatchCargoMeshToCargo();
	}
	OnTransferComplete();
}
