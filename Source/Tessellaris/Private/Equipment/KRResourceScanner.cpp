/*
 * Finds resource nodes for the player and marks the closest groups of them. When play begins,
 * nodes of one kind that lie close together are joined into mNodeClusters. Holding the scan key
 * long enough opens the resource selection, and releasing it closes the selection and scans for
 * the chosen resource. A scan picks the closest matching clusters, splits those near the holder
 * into single nodes and plays their effects. The release effect is played at once for the local
 * player and reaches the others through the server.
 */
#include "Equipment/KRResourceScanner.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "Input/KREnhancedInputComponent.h"
#include "KRActorIndex.h"
#include "KRGameplayTags.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRResourceNodeRepresentation.h"
#include "Resources/KRResourceDeposit.h"
#include "Resources/KRResourceNodeFrackingCore.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceScanner )

namespace
{
	/** The nodes that belong to no cluster yet, in the columns of a grid, so that the neighbours of a node are found without a walk over all nodes. */
	class FLooseNodes
	{
	public:
		// A cell is slightly wider than the longest gap, so two neighbours are in the same cell or
		// in touching ones. Gaps are compared as squares, which needs no square root.
		explicit FLooseNodes( float maxGap )
			: mMaxGapSquared( FMath::Square( maxGap ) )
			, mCellSize( maxGap + 1.0 )
		{}

		// The cell is worked out from the node's location here and again in Take, so nodes must
		// not move while the clusters are built. Emptied cells stay in the map, which lets
		// FindChecked in Take succeed for every added node.
		void Add( AKRResourceNodeBase* node ) { mCells.FindOrAdd( GetCell( *node ) ).Add( node ); }

		/** Returns false if the node has been taken before. */
		bool Take( AKRResourceNodeBase* node ) { return mCells.FindChecked( GetCell( *node ) ).RemoveSingleSwap( node ) > 0; }

		/** Moves the nodes of the same kind whose gap to this one is short enough to the end of a cluster. */
		void TakeNeighbours( const AKRResourceNodeBase& node, TArray<TObjectPtr<AKRResourceNodeBase>>& out_cluster )
		{
			const FIntPoint Centre = GetCell( node );
			// Offsets 0 to 8 cover the cell and the eight around it. Offset 5, for example, gives
			// 5 % 3 - 1 = 1 and 5 / 3 - 1 = 0, the next cell along X.
			for( int32 Offset = 0; Offset < 9; ++Offset )
			{
				TArray<AKRResourceNodeBase*>* const Cell = mCells.Find( Centre + FIntPoint( Offset % 3 - 1, Offset / 3 - 1 ) );
				// The walk goes backwards because RemoveAtSwap fills the hole with the last
				// element, which has then already been tested. A cell that does not exist gives
				// INDEX_NONE, and the loop is skipped.
				for( int32 Index = Cell ? Cell->Num() - 1 : INDEX_NONE; Index >= 0; --Index )
				{
					AKRResourceNodeBase* const Other = ( *Cell )[ Index ];
					if( AreNeighbours( node, *Other ) )
					{
						out_cluster.Add( Other );
						// Removed at once, so that a node can enter only one cluster.
						Cell->RemoveAtSwap( Index );
					}
				}
			}
		}

	private:
		bool AreNeighbours( const AKRResourceNodeBase& node, const AKRResourceNodeBase& other ) const
		{
			// The distance includes height, although the grid does not: nodes stacked in one
			// column can still be too far apart.
			return other.GetResourceClass() == node.GetResourceClass() && other.GetResourceNodeType() == node.GetResourceNodeType()
				&& static_cast<float>( FVector::DistSquared( other.GetActorLocation(), node.GetActorLocation() ) ) <= mMaxGapSquared;
		}

		FIntPoint GetCell( const AKRResourceNodeBase& node ) const
		{
			const FVector Cell = node.GetActorLocation() / mCellSize;
			// Rounding down keeps cells equally wide on both sides of zero. With a cell size of
			// 1001, an X of -500 falls in cell -1 and an X of 500 in cell 0.
			return FIntPoint( FMath::FloorToInt32( Cell.X ), FMath::FloorToInt32( Cell.Y ) );
		}

		const float mMaxGapSquared;
		const double mCellSize;
		TMap<FIntPoint, TArray<AKRResourceNodeBase*>> mCells;
	};

	/** Returns the cluster of a node: all that a chain of nodes of its kind joins to it. */
	FNodeClusterData TakeCluster( AKRResourceNodeBase* firstNode, FLooseNodes& loose )
	{
		// The first node must already have been taken from the loose ones, or it would find itself
		// as a neighbour and be added twice.
		FNodeClusterData Cluster;
		Cluster.Nodes.Add( firstNode );
		Cluster.ResourceDescriptor = firstNode->GetResourceClass();
		FVector Sum = FVector::ZeroVector;
		// The array grows while it is walked, so Num is read anew each time and every added node
		// has its own neighbours searched. With a gap of 1000, nodes at 0, 900 and 1800 form one
		// cluster, though its ends are 1800 apart.
		for( int32 Visited = 0; Visited < Cluster.Nodes.Num(); ++Visited )
		{
			// This refers to the node itself and not to its place in the array, which may be
			// reallocated as neighbours are added.
			const AKRResourceNodeBase& Node = *Cluster.Nodes[ Visited ];
			Sum += Node.GetActorLocation();
			loose.TakeNeighbours( Node, Cluster.Nodes );
		}
		// The cluster holds at least its first node, so the divisor is never 0. The result is the
		// average location, where no node need stand.
		Cluster.MidPoint = Sum / Cluster.Nodes.Num();
		return Cluster;
	}
}

AKRResourceScanner::AKRResourceScanner()
{
	mArmAnimation = EArmEquipment::AE_ResourceScanner;
	mNeedsDefaultEquipmentMappingContext = false;
}

void AKRResourceScanner::BeginPlay()
{
	Super::BeginPlay();
	// The clusters are a snapshot of the nodes that the index knows at this moment.
	GenerateNodeClusters();
}

void AKRResourceScanner::GenerateNodeClusters()
{
	TArray<AKRResourceNodeBase*> Nodes;
	FLooseNodes Loose( mDistBetweenNodesInCluster );
	for( AKRResourceNodeBase* const Node : UKRActorIndex::Find<AKRResourceNodeBase>( GetWorld() ) )
	{
		// Deposits stay out of the clusters and so are never found by a scan.
		if( !Node->IsA<AKRResourceDeposit>() )
		{
			Nodes.Add( Node );
			Loose.Add( Node );
		}
	}
	mNodeClusters.Reset();
	for( int32 Index = Nodes.Num() - 1; Index >= 0; --Index )
	{
		// A node that an earlier cluster has drawn in is no longer loose, and is skipped.
		if( Loose.Take( Nodes[ Index ] ) )
		{
			mNodeClusters.Add( TakeCluster( Nodes[ Index ], Loose ) );
		}
	}
}

void AKRResourceScanner::SetResourceDescriptorToScanFor( TSubclassOf<UKRResourceDescriptor> inClass )
{
	mResourceDescriptorToScanFor = inClass;
	mIsWaitingForSelectionUI = false;
}

TArray<TSubclassOf<UKRResourceDescriptor>> AKRResourceScanner::GetScannableResources() const
{
	const AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() );
	return UnlockSubsystem ? UnlockSubsystem->GetScannableResources() : TArray<TSubclassOf<UKRResourceDescriptor>>();
}

// ---------------------------------------------------------------------------------------------------------------------
// The key

void AKRResourceScanner::AddEquipmentActionBindings()
{
	Super::AddEquipmentActionBindings();
	if( UKREnhancedInputComponent* const Component = Cast<UKREnhancedInputComponent>( InputComponent ) )
	{
		// One handler serves all three events and tells press from release by the value.
		for( const ETriggerEvent Event : { ETriggerEvent::Triggered, ETriggerEvent::Canceled, ETriggerEvent::Completed } )
		{
			Component->BindActionByTag( FKRGameplayTags::Input.Equipment_ResourceScanner_Scan, Event, this, &AKRResourceScanner::Input_Scan );
		}
	}
}

void AKRResourceScanner::Input_Scan( const FInputActionValue& actionValue )
{
	if( actionValue.IsNonZero() )
	{
		OnScanPressed();
	}
	else
	{
		OnScanReleased();
	}
}

bool AKRResourceScanner::IsScanDisabled() const
{
	const AKRCharacterPlayer* const Character = GetInstigatorCharacter();
	const AKRPlayerController* const Controller = Character ? Character->GetKRPlayerController() : nullptr;
	// Without a character or controller there is no gate to ask, and the scan counts as enabled.
	return Controller && Controller->GetDisabledInputGate().mResourceScanner;
}

void AKRResourceScanner::OnScanPressed()
{
	// Triggered can arrive every frame while the key is held. Without the first test each one
	// would renew the time stamp, and the hold would never become long enough for the selection.
	if( !mIsPressingScan && !IsScanDisabled() )
	{
		mLastPressedTimeStamp = GetWorld()->GetTimeSeconds();
		mIsPressingScan = true;
	}
}

void AKRResourceScanner::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	if( mIsPressingScan && !mIsWaitingForSelectionUI && GetWorld()->GetTimeSeconds() - mLastPressedTimeStamp >= mHoldDownDurationForUI )
	{
		// The flag takes the result, so a selection that could not be shown is tried again on the
		// next tick.
		mIsWaitingForSelectionUI = ShowResourceDescriptorSelectUI();
	}
}

void AKRResourceScanner::OnScanReleased()
{
	// A press that was refused because scanning was disabled leaves nothing to release.
	if( !mIsPressingScan )
	{
		return;
	}
	mIsPressingScan = false;
	CloseResourceDescriptorSelectUI();
	mIsWaitingForSelectionUI = false;
	// The gate is asked again because it may have closed while the key was held. The selection is
	// closed before this test, so it never stays open on a refusal.
	if( !mResourceDescriptorToScanFor || IsScanDisabled() )
	{
		return;
	}
	TArray<FNodeClusterData> Clusters;
	GetClosetClusters( Clusters );
	// Splitting comes after the choice, so the limit counts whole clusters and the effects may
	// cover more entries than that.
	SplitNearbyClusters( Clusters );
	PlayClusterEffects( Clusters );
	ScanReleased();
}

void AKRResourceScanner::UnEquip()
{
	if( IsLocalInstigator() )
	{
		// Dropping the press here means that a later release of the key does not scan.
		mIsPressingScan = false;
		CloseResourceDescriptorSelectUI();
		mIsWaitingForSelectionUI = false;
	}
	Super::UnEquip();
}

void AKRResourceScanner::ScanReleased()
{
	// On a client this runs first there and then again on the server, which passes the effect on.
	// The server's own player plays it directly, and Multicast_ScanReleased skips the local player
	// so that nobody sees it twice.
	if( !HasAuthority() )
	{
		Server_ScanReleased();
	}
	if( IsLocalInstigator() )
	{
		PlayScanReleasedEffect();
	}
	if( HasAuthority() )
	{
		Multicast_ScanReleased();
	}
}

void AKRResourceScanner::Server_ScanReleased_Implementation() { ScanReleased(); }

void AKRResourceScanner::Multicast_ScanReleased_Implementation()
{
	if( !IsLocalInstigator() )
	{
		PlayScanReleasedEffect();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The scan

void AKRResourceScanner::GetClosetClusters( TArray<FNodeClusterData>& out_closestClusters ) const
{
	const APawn* const Holder = GetInstigator();
	const AKRUnlockSubsystem* const UnlockSubsystem = AKRUnlockSubsystem::Get( GetWorld() );
	if( !Holder || !UnlockSubsystem )
	{
		return;
	}
	const FVector Eyes = Holder->GetPawnViewLocation();
	// Squared distances are enough, since they are only compared with each other.
	const auto GetDistance = [ &Eyes ]( const FNodeClusterData& cluster ) { return static_cast<float>( FVector::DistSquared( cluster.MidPoint, Eyes ) ); };
	const auto IsScannable = [ this, UnlockSubsystem ]( const AKRResourceNodeBase* node )
	{ return IsValid( node ) && UnlockSubsystem->IsNodeScannable( { mResourceDescriptorToScanFor, node->GetResourceNodeType() } ); };
	for( const FNodeClusterData& Cluster : mNodeClusters )
	{
		// One valid, scannable node is enough for the whole cluster to be considered.
		if( Cluster.ResourceDescriptor != mResourceDescriptorToScanFor || !Cluster.Nodes.ContainsByPredicate( IsScannable ) )
		{
			continue;
		}
		const auto IsFarther = [ &, Distance = GetDistance( Cluster ) ]( const FNodeClusterData& other ) { return GetDistance( other ) > Distance; };
		// The list stays sorted from near to far: a cluster goes before the first one that is
		// farther, or to the end. With a limit of 2 and squared distances 100 and 400 in the list,
		// a cluster at 225 is inserted between them and the 400 is popped.
		const int32 Farther = out_closestClusters.IndexOfByPredicate( IsFarther );
		out_closestClusters.Insert( Cluster, Farther != INDEX_NONE ? Farther : out_closestClusters.Num() );
		// At least one cluster is kept, even if the setting is 0 or less.
		if( out_closestClusters.Num() > FMath::Max( mNrOfClosestClustersToMark, 1 ) )
		{
			out_closestClusters.Pop();
		}
	}
}

void AKRResourceScanner::SplitNearbyClusters( TArray<FNodeClusterData>& clusters ) const
{
	const APawn* const Holder = GetInstigator();
	if( !Holder )
	{
		return;
	}
	const FVector Eyes = Holder->GetPawnViewLocation();
	const auto IsNear = [ & ]( const AKRResourceNodeBase* node )
	{ return IsValid( node ) && FVector::Distance( node->GetActorLocation(), Eyes ) < mUnclusterRange; };
	TArray<FNodeClusterData> Result;
	for( FNodeClusterData& Cluster : clusters )
	{
		// One near node splits the whole cluster. With a range of 5000, nodes at 4000, 6000 and
		// 7000 become three entries, while a cluster with nothing inside the range stays whole.
		if( Cluster.Nodes.Num() < 2 || !Cluster.Nodes.ContainsByPredicate( IsNear ) )
		{
			Result.Add( MoveTemp( Cluster ) );
			continue;
		}
		for( AKRResourceNodeBase* const Node : Cluster.Nodes )
		{
			// Nodes that are no longer valid drop out here, so a split can give fewer entries than
			// the cluster had nodes.
			if( IsValid( Node ) )
			{
				Result.Add( { { Node }, Node->GetActorLocation(), Node->GetResourceClass() } );
			}
		}
	}
	clusters = MoveTemp( Result );
}

void AKRResourceScanner::CreateResourceNodeRepresentations( const FNodeClusterData& cluster )
{
	AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() );
	if( !Manager )
	{
		return;
	}
	UKRResourceNodeRepresentation* const Representation = CastChecked<UKRResourceNodeRepresentation>(
		Manager->CreateNewRepresentationNoActor( cluster.MidPoint, UKRResourceDescriptor::GetCompasTexture( cluster.ResourceDescriptor ), FLinearColor::White,
			mRepresentationLifeSpan, true, false, ERepresentationType::RT_Resource, UKRResourceNodeRepresentation::StaticClass() ) );
	const bool IsSingleNode = cluster.Nodes.Num() == 1;
	Representation->SetIsCluster( !IsSingleNode );
	// A real cluster has no single node to refer to, so it gets null.
	Representation->SetResourceNode( IsSingleNode ? cluster.Nodes[ 0 ] : nullptr );
	const auto IsFree = []( const AKRResourceNodeBase* node )
	{
		const AKRResourceNodeFrackingCore* const Core = Cast<AKRResourceNodeFrackingCore>( node );
		// A fracking core counts as free until all its satellites are occupied; other nodes go by
		// their own state.
		return IsValid( node ) && !( Core ? Core->IsAllSatellitesOccupied() : node->IsOccupied() );
	};
	// The marker shows as occupied only when no valid node is free, so one free node out of five
	// is enough to show it as available.
	Representation->SetIsOccupied( !cluster.Nodes.ContainsByPredicate( IsFree ) );
	Manager->AddRepresentation( Representation );

	for( AKRResourceNodeBase* const Node : cluster.Nodes )
	{
		if( IsValid( Node ) )
		{
			// The nodes get the same life span as the marker, so both are given the same time to
			// last.
			Node->ScanResourceNode_Local( mRepresentationLifeSpan );
		}
	}
}
