#include "World/KRRadioactivitySubsystem.h"

#include "Components/SceneComponent.h"
#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRRadioactivitySubsystem)

AKRRadioactivitySubsystem::AKRRadioactivitySubsystem() { PrimaryActorTick.bCanEverTick = true; }

AKRRadioactivitySubsystem* AKRRadioactivitySubsystem::Get( UWorld* world )
{
	return AKRGameState::FindSubsystem( world, &AKRGameState::mRadioactivitySubsystem );
}

AKRRadioactivitySubsystem* AKRRadioactivitySubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mRadioactivitySubsystem );
}

void AKRRadioactivitySubsystem::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	SetQueuedEmitterBatches();
	for( FRequest Request; mPendingRequests.Dequeue( Request ); )
	{
		if( UObject* const Source = Request.Source.Get() )
		{
			SetEmitter( Source, Request.AttachRoot.Get(), Request.Location, Request.ItemClass.Get(), Request.Amount, Request.ID );
		}
	}
	for( auto It = mSources.CreateIterator(); It; ++It )
	{
		if( !IsValid( It.Key() ) )
		{
			It.RemoveCurrent();
		}
	}
}

void AKRRadioactivitySubsystem::SetQueuedEmitterBatches()
{
	for( FBatchRequest Batch; mPendingEmitterBatches.Dequeue( Batch ); )
	{
		UObject* const Source = Batch.Source.Get();
		for( int32 Index = 0; Source && Index < Batch.Locations.Num(); ++Index )
		{
			SetEmitter( Source, Batch.AttachRoot.Get(), Batch.Locations[ Index ], Batch.ItemClasses[ Index ].Get(), Batch.Amount, Batch.ID );
		}
	}
}

void AKRRadioactivitySubsystem::SetEmitter(
	UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id )
{
	if( amount == 0 || !itemClass )
	{
		RemoveEmitter( source, id );
		return;
	}
	FRadioactiveSource& Source = mSources.FindOrAdd( source );
	Source.AttachRoot = attachRoot;
	FRadioactiveEmitter* Emitter = id == INDEX_NONE ? nullptr
													: Source.Emitters.FindByPredicate( [ id ]( const FRadioactiveEmitter& each ) { return each.ID == id; } );
	if( !Emitter )
	{
		Emitter = &Source.Emitters.AddDefaulted_GetRef();
		Emitter->ID = id;
	}
	Emitter->Decay = UKRItemDescriptor::GetRadioactiveDecay( itemClass );
	Emitter->Amount = amount;
	Emitter->RelativeLocation = location;
}

void AKRRadioactivitySubsystem::RemoveEmitter( UObject* source, int32 id )
{
	if( FRadioactiveSource* const Source = id != INDEX_NONE ? mSources.Find( source ) : nullptr )
	{
		Source->Emitters.RemoveAll( [ id ]( const FRadioactiveEmitter& each ) { return each.ID == id; } );
	}
}

void AKRRadioactivitySubsystem::ClearEmitters( UObject* source )
{
	if( FRadioactiveSource* const Source = mSources.Find( source ) )
	{
		Source->Emitters.Reset();
	}
}

void AKRRadioactivitySubsystem::QueueSetEmitters(
	UObject* source, USceneComponent* attachRoot, TArray<FVector> locations, const TArray<TSubclassOf<UKRItemDescriptor>>& itemClasses, int32 amount, int32 id )
{
	check( locations.Num() == itemClasses.Num() );
	FBatchRequest Batch{ source, attachRoot, MoveTemp( locations ), {}, amount, id };
	Batch.ItemClasses.Reserve( itemClasses.Num() );
	for( const TSubclassOf<UKRItemDescriptor>& ItemClass : itemClasses )
	{
		Batch.ItemClasses.Emplace( ItemClass.Get() );
	}
	mPendingEmitterBatches.Enqueue( MoveTemp( Batch ) );
}

void AKRRadioactivitySubsystem::QueueSetEmitter(
	UObject* source, USceneComponent* attachRoot, const FVector& location, TSubclassOf<UKRItemDescriptor> itemClass, int32 amount, int32 id )
{
	mPendingRequests.Enqueue( FRequest{ source, attachRoot, location, itemClass.Get(), amount, id } );
}

void AKRRadioactivitySubsystem::QueueRemoveEmitter( UObject* source, int32 id )
{
	mPendingRequests.Enqueue( FRequest{ source, nullptr, FVector::ZeroVector, nullptr, 0, id } );
}
