/*
 * Keeps the list of conveyor chains, the table that gives each item class a number, and the
 * server's factory clock. The server builds the table once in BeginPlay and replicates it along
 * with the clock; a client derives its own class-to-index map when the table arrives, and does not
 * tick before the subsystems and its remote call object are ready. Chains enter and leave through
 * AddConveyorChain and RemoveConveyorChain, which also tell the buildable subsystem. The visual
 * quality option sets how finely the listed chains' splines are sampled.
 */
#include "Conveyors/KRConveyorChainSubsystem.h"

#include "AssetRegistry/AssetData.h"
#include "AssetRegistry/IAssetRegistry.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorChainRemoteCallObject.h"
#include "Engine/BlueprintGeneratedClass.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Misc/PackageName.h"
#include "Net/UnrealNetwork.h"
#include "Resources/KRItemDescriptor.h"
#include "Settings/KRGameUserSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorChainSubsystem )

const FString AKRConveyorChainSubsystem::CONVEYOR_VISUAL_QUALITY = TEXT( "KR.ConveyorVisualQuality" );
FGetAdditionalItemDescriptors AKRConveyorChainSubsystem::GetAdditionalItemDescriptors;

// Maps the option's value to spline steps per segment. Values below 0 count as 0, while values
// past the table get the fallback: -1 yields 5, 3 yields 50 and 4 yields 10.
static int32 GetReparamStepsForQuality( int32 quality )
{
	constexpr int32 StepsByQuality[] = { 5, 10, 20, 50 };
	constexpr int32 StepsForUnknownQuality = 10;
	return quality < static_cast<int32>( UE_ARRAY_COUNT( StepsByQuality ) ) ? StepsByQuality[ FMath::Max( quality, 0 ) ] : StepsForUnknownQuality;
}

static TMap<const UClass*, int32> IndexItemDescriptors( const TArray<TSubclassOf<UKRItemDescriptor>>& descriptors )
{
	TMap<const UClass*, int32> Indices;
	for( int32 Index = 0; Index < descriptors.Num(); ++Index )
	{
		// A class that did not resolve is null and gets no entry, but it still uses up its
		// position, so the classes after it keep the same indices as on the server.
		if( const UClass* const Class = descriptors[ Index ].Get() )
		{
			Indices.Add( Class, Index );
		}
	}
	return Indices;
}

AKRConveyorChainSubsystem::AKRConveyorChainSubsystem() { PrimaryActorTick.bCanEverTick = true; }

AKRConveyorChainSubsystem* AKRConveyorChainSubsystem::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mConveyorChainSubsystem );
}

AKRConveyorChainSubsystem* AKRConveyorChainSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mConveyorChainSubsystem );
}

void AKRConveyorChainSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRConveyorChainSubsystem, mAllItemDescriptors );
	DOREPLIFETIME( AKRConveyorChainSubsystem, mServerFactoryTickTime );
}

void AKRConveyorChainSubsystem::BeginPlay()
{
	Super::BeginPlay();
	mClientTickDebt = 0.f;
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		FOptionUpdated OnUpdated;
		OnUpdated.BindDynamic( this, &AKRConveyorChainSubsystem::OnConveyorItemMovementQualityUpdated );
		Settings->SubscribeToDynamicOptionUpdate( CONVEYOR_VISUAL_QUALITY, OnUpdated );
		OnConveyorItemMovementQualityUpdated( CONVEYOR_VISUAL_QUALITY );
	}
	if( HasAuthority() )
	{
		BuildItemDescriptorRepArray();
	}
	else
	{
		// Ticking has to be turned off before the call below. If the callback ran at once, turning
		// it off afterwards would leave the client without requests for good.
		SetActorTickEnabled( false );
		UKRWhenReady::Call( this, [ this ]( UKRWhenReady::FAllSubsystems, UKRConveyorChainRemoteCallObject& ) { SetActorTickEnabled( true ); } );
		UE_CLOG( !IsActorTickEnabled(), LogConveyorChain, Verbose, TEXT( "Skipping chain updates. Waiting for subsystems" ) );
	}
}

void AKRConveyorChainSubsystem::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->UnsubscribeToAllDynamicOptionUpdate( this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRConveyorChainSubsystem::OnConveyorItemMovementQualityUpdated( FString updatedCvar )
{
	mReparamStepsPerSegment = GetReparamStepsForQuality( UKRGameUserSettings::GetKRGameUserSettings()->GetIntOptionValue( CONVEYOR_VISUAL_QUALITY ) );
	for( AKRConveyorChainActor* const Chain : GetConveyorChains() )
	{
		Chain->RebuildSplineComponent( mReparamStepsPerSegment );
	}
}

void AKRConveyorChainSubsystem::AdvanceServerFactoryTickTime( float deltaTime )
{
	// The sum is kept apart from the replicated float, which gets too coarse to add to: from
	// 524288 seconds on, floats are 0.0625 apart, and a tick of 0.0167 added to one would be lost.
	mPreciseServerFactoryTickTime += deltaTime;
	mServerFactoryTickTime = static_cast<float>( mPreciseServerFactoryTickTime );
}

// ---------------------------------------------------------------------------------------------------------------------
// Chains

void AKRConveyorChainSubsystem::AddConveyorChain( AKRConveyorChainActor* chain )
{
	mConveyorChains.Add( chain );
	if( AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Buildables->AddConveyorChainActor( chain );
	}

	if( !HasAuthority() )
	{
		NotifyChainNeedsSegmentUpdate( chain );
	}
	// The server builds a chain only if it has no segments yet. One that already has them keeps
	// them, and its spline is rebuilt just when its step count differs from the current one.
	if( HasAuthority() && chain->GetChainSegments().IsEmpty() )
	{
		chain->BuildChain();
	}
	else if( chain->GetSplineComponent()->ReparamStepsPerSegment != mReparamStepsPerSegment )
	{
		chain->RebuildSplineComponent( mReparamStepsPerSegment );
	}
}

void AKRConveyorChainSubsystem::RemoveConveyorChain( AKRConveyorChainActor* chain )
{
	if( AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Buildables->RemoveConveyorChainActor( chain );
	}
	mConveyorChains.RemoveSwap( chain );
	// A set that still held the chain would put it into a later request after it is gone.
	mChainsNeedingSegmentUpdate.Remove( chain );
	mChainsNeedingItemUpdate.Remove( chain );
	mPendingSegmentUpdateRequest.Remove( chain );
	mPendingItemUpdateRequest.Remove( chain );

	// The chain also calls this while it ends play.
	if( !chain->IsActorBeingDestroyed() && !GetWorld()->bIsTearingDown )
	{
		chain->Destroy();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The item table

void AKRConveyorChainSubsystem::BuildItemDescriptorRepArray()
{
	TArray<FAssetData> ContentClasses;
	IAssetRegistry::GetChecked().GetAssetsByClass( UBlueprintGeneratedClass::StaticClass()->GetClassPathName(), ContentClasses, true );

	TSet<TSubclassOf<UKRItemDescriptor>> Descriptors;
	for( const FAssetData& Asset : ContentClasses )
	{
		// The tag holds an export path with the class in front:
		// /Script/CoreUObject.Class'/Script/Tessellaris.KRItemDescriptor' becomes
		// /Script/Tessellaris.KRItemDescriptor. Testing the native parent first keeps GetAsset
		// from loading blueprints that are not items.
		const FString ParentPath = FPackageName::ExportTextPathToObjectPath( Asset.GetTagValueRef( FBlueprintTags::NativeParentClassPath ) );
		const UClass* const NativeParent = Cast<UClass>( StaticFindObject( UClass::StaticClass(), nullptr, *ParentPath ) );
		if( !NativeParent || !NativeParent->IsChildOf<UKRItemDescriptor>() )
		{
			continue;
		}
		// The table is never built again, so it must also hold the classes that nothing has loaded yet.
		if( const TSubclassOf<UKRItemDescriptor> Descriptor = Cast<UClass>( Asset.GetAsset() ) )
		{
			Descriptors.Add( Descriptor );
		}
	}
	GetAdditionalItemDescriptors.Broadcast( Descriptors );

	// The order is whatever the set gives, so an index has meaning only together with this table.
	// Clients therefore use the replicated array and don't build their own.
	mAllItemDescriptors = Descriptors.Array();
	mItemDescriptorIndices = IndexItemDescriptors( mAllItemDescriptors );
	UE_LOG( LogConveyorChain, Log, TEXT( "Server Build Conveyor Items Num: %i" ), mAllItemDescriptors.Num() );
}

void AKRConveyorChainSubsystem::OnRep_ConveyorItemDescAndID()
{
	mItemDescriptorIndices = IndexItemDescriptors( mAllItemDescriptors );
	UE_LOG( LogConveyorChain, Log, TEXT( "CLIENT RECEIVE CONVEYOR ITEMS: %i" ), mAllItemDescriptors.Num() );
}

int32 AKRConveyorChainSubsystem::GetItemDescriptorIndex( TSubclassOf<UKRItemDescriptor> itemClass ) const
{
	const int32* const Index = mItemDescriptorIndices.Find( itemClass.Get() );
	return Index ? *Index : INDEX_NONE;
}

// Takes back what GetItemDescriptorIndex returned. INDEX_NONE or an index outside the table gives
// null, as does any index on a client until the table has arrived.
TSubclassOf<UKRItemDescriptor> AKRConveyorChainSubsystem::GetItemDescriptor( int32 index ) const
{
	return mAllItemDescriptors.IsValidIndex( index ) ? mAllItemDescriptors[ index ] : nullptr;
}
