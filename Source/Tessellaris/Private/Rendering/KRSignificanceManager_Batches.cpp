#include "Rendering/KRSignificanceManager.h"

#include "Buildables/KRBuildableConveyorBase.h"
#include "Buildables/KRBuildablePipeBase.h"

template<class BuildableType>
void UKRSignificanceManager::UpdateBatch( EKRSignificanceType type, int32 maxSignificant, TArray<TObjectPtr<BuildableType>>& previous )
{
	TArray<FManagedObjectInfo*> Infos = GetManagedObjects( GetTagFromTagEnum( type ) );
	Infos.StableSort( [ this ]( const FManagedObjectInfo& a, const FManagedObjectInfo& b )
		{ return bSortSignificanceAscending ? a.GetSignificance() < b.GetSignificance() : a.GetSignificance() > b.GetSignificance(); } );

	// The objects are picked before the first event, because a handler may end a registration and with it the info.
	TArray<BuildableType*> Best;
	for( int32 Index = 0; Index < FMath::Min( maxSignificant, Infos.Num() ); ++Index )
	{
		Best.Add( Cast<BuildableType>( Infos[ Index ]->GetObject() ) );
	}

	TArray<TObjectPtr<BuildableType>> Current;
	for( BuildableType* Buildable : Best )
	{
		if( !IsValid( Buildable ) )
		{
			continue;
		}
		// A building that something else has made significant stays out of the list, so that this batch never takes that away.
		const bool WasListed = previous.Remove( Buildable ) > 0;
		if( !Buildable->GetIsSignificant() )
		{
			OnSignificanceGain( Buildable, EPostSignificanceType::Sequential );
			Current.Add( Buildable );
		}
		else if( WasListed )
		{
			Current.Add( Buildable );
		}
	}

	for( BuildableType* DroppedOut : previous )
	{
		if( IsValid( DroppedOut ) && DroppedOut->GetIsSignificant() )
		{
			OnSignificanceLoss( DroppedOut, EPostSignificanceType::Sequential );
		}
	}
	previous = MoveTemp( Current );
}

void UKRSignificanceManager::UpdateConveyorBelts() { UpdateBatch( EKRSignificanceType::ConveyorBelt, 5, mPreviousSignificantConveyorBases ); }

void UKRSignificanceManager::UpdatePipelines() { UpdateBatch( EKRSignificanceType::PipelineSignificance, 3, mPreviousSignificantPipelines ); }
