#include "Factory/KRLightweightBuildableSubsystem.h"

#include "Blueprints/KRBlueprintProxy.h"
#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "Factory/KRLightweightBuildableOptions.h"
#include "HAL/PlatformTime.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Progression/KRRecipe.h"
#include "Save/KRArchiveCount.h"
#include "Save/KRSavedObjects.h"

namespace
{
	/** The least that a saved lightweight takes, without its references: ten numbers of the transform, two colours and the pattern rotation. */
	constexpr int64 MinSavedLightweightBytes = 10 * sizeof( float ) + 2 * sizeof( FLinearColor ) + sizeof( uint8 );

	/**
	 * Writes or reads a reference to a class. Anything but a subclass of T is read as null. Returns whether the archive names an object at all, even one that
	 * the content no longer has.
	 */
	template<class T> bool SerializeClassReference( FArchive& ar, TSubclassOf<T>& value )
	{
		constexpr int64 EmptyReferenceBytes = 2 * sizeof( int32 ); // Two empty texts, as FObjectReferenceDisc writes them.
		const int64 Start = ar.Tell();
		UObject* Object = value.Get();
		ar << Object;
		if( ar.IsLoading() )
		{
			UClass* const Class = Cast<UClass>( Object );
			value = Class && Class->IsChildOf<T>() ? Class : nullptr;
		}
		return ar.Tell() - Start > EmptyReferenceBytes;
	}

	/**
	 * Writes or reads one lightweight. Writing leaves it untouched, because the save does that on a worker. Returns false for an empty slot. A building whose
	 * recipe has left the content is read without one.
	 */
	bool SerializeLightweight( FArchive& ar, FRuntimeBuildableInstanceData& lightweight )
	{
		FQuat Rotation = lightweight.Transform.GetRotation();
		FVector Translation = lightweight.Transform.GetTranslation();
		FVector Scale = lightweight.Transform.GetScale3D();
		ar << Rotation << Translation << Scale;

		// The material comes before the pattern, unlike in the structure.
		FFactoryCustomizationData& Paint = lightweight.CustomizationData;
		SerializeClassReference( ar, Paint.SwatchDesc );
		SerializeClassReference( ar, Paint.MaterialDesc );
		SerializeClassReference( ar, Paint.PatternDesc );
		SerializeClassReference( ar, Paint.SkinDesc );
		ar << Paint.OverrideColorData.PrimaryColor << Paint.OverrideColorData.SecondaryColor;
		SerializeClassReference( ar, Paint.OverrideColorData.PaintFinish );
		ar << Paint.PatternRotation;

		const bool IsBuilding = SerializeClassReference( ar, lightweight.BuiltWithRecipe );
		UObject* Blueprint = lightweight.BlueprintProxy.Get();
		ar << Blueprint;

		if( ar.IsLoading() )
		{
			lightweight.Transform = FTransform( Rotation, Translation, Scale );
			lightweight.BlueprintProxy = Cast<AKRBlueprintProxy>( Blueprint );
		}
		return IsBuilding;
	}

	/** Reads the lightweights of one class, leaving out the empty slots. After an error, returns those that were read whole. */
	TArray<FRuntimeBuildableInstanceData> LoadLightweightArray( FArchive& ar )
	{
		TArray<FRuntimeBuildableInstanceData> Lightweights;
		int32 Num = 0;
		ar << Num;
		if( !CheckArchiveCount( ar, Num, MinSavedLightweightBytes ) )
		{
			return Lightweights;
		}

		Lightweights.Reserve( Num );
		for( int32 Count = 0; Count < Num && !ar.IsError(); ++Count )
		{
			FRuntimeBuildableInstanceData Lightweight;
			const bool IsBuilding = SerializeLightweight( ar, Lightweight );
			if( !ar.IsError() && IsBuilding && !Lightweight.Transform.ContainsNaN() )
			{
				Lightweights.Add( MoveTemp( Lightweight ) );
			}
		}
		return Lightweights;
	}
}

/** Spawns the building as an actor. If it can be a lightweight, it hands itself over while it begins play, and is gone on return. */
static void SpawnAsActor( UWorld& world, TSubclassOf<AKRBuildable> buildableClass, const FRuntimeBuildableInstanceData& lightweight )
{
	AKRBuildable* const Buildable = world.SpawnActorDeferred<AKRBuildable>(
		buildableClass, lightweight.Transform, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	if( Buildable )
	{
		// BeginPlay registers the building with its blueprint and hands its paint over, so these must be set before it.
		Buildable->SetBuiltWithRecipe( lightweight.BuiltWithRecipe );
		Buildable->SetBlueprintProxy( lightweight.BlueprintProxy.Get() );
		Buildable->SetCustomizationDataLightweightNoApply( lightweight.CustomizationData, true );
		Buildable->FinishSpawning( lightweight.Transform );
	}
	if( IsValid( Buildable ) )
	{
		Buildable->SetCustomizationData_Native( lightweight.CustomizationData );
	}
}

void AKRLightweightBuildableSubsystem::Serialize( FArchive& ar )
{
	Super::Serialize( ar );
	if( !ar.IsSaveGame() )
	{
		return;
	}
	if( ar.IsLoading() )
	{
		LoadLightweights( ar );
		return;
	}

	ar.UsingCustomVersion( FRuntimeBuildableInstanceDataVersion::GUID );
	int32 NumClasses = mRuntimeInstanceData.Num();
	ar << NumClasses;
	for( auto& Entry : mRuntimeInstanceData )
	{
		SerializeClassReference( ar, Entry.Key );
		int32 NumLightweights = Entry.Value.Num();
		ar << NumLightweights;
		for( FRuntimeBuildableInstanceData& Lightweight : Entry.Value )
		{
			SerializeLightweight( ar, Lightweight );
		}
	}
}

void AKRLightweightBuildableSubsystem::LoadLightweights( FArchive& ar )
{
	int32 NumClasses = 0;
	ar << NumClasses;
	if( !CheckArchiveCount( ar, NumClasses, sizeof( int32 ) ) )
	{
		return;
	}

	for( int32 Count = 0; Count < NumClasses && !ar.IsError(); ++Count )
	{
		TSubclassOf<AKRBuildable> Class;
		SerializeClassReference( ar, Class );
		TArray<FRuntimeBuildableInstanceData> Lightweights = LoadLightweightArray( ar );
		if( Class && !Class->HasAnyClassFlags( CLASS_Abstract ) )
		{
			for( FRuntimeBuildableInstanceData& Lightweight : Lightweights )
			{
				Lightweight.Transform = KRSavedObjects::RepairTransform( Class, TEXT( "lightweight" ), Lightweight.Transform );
			}
			mRuntimeInstanceData.FindOrAdd( Class ) = MoveTemp( Lightweights );
		}
	}
}

void AKRLightweightBuildableSubsystem::BeginPlay()
{
	Super::BeginPlay();

	const double StartTime = FPlatformTime::Seconds();
	mCachedGameState = AKRGameState::Get( GetWorld() );
	if( GetNetMode() == NM_Client )
	{
		return; // A client loads nothing.
	}

	TArray<TSubclassOf<AKRBuildable>> Classes;
	mRuntimeInstanceData.GenerateKeyArray( Classes );
	if( !FLightweightBuildableOptions::Read().AllowManagement )
	{
		for( const TSubclassOf<AKRBuildable>& Class : Classes )
		{
			RestoreAsActors( Class );
		}
		return;
	}

	for( const TSubclassOf<AKRBuildable>& Class : Classes )
	{
		if( CanBeLightweight( Class ) )
		{
			mBuildablePool.PreallocPool( this, { Class } );
			RestoreAsInstances( Class );
		}
		else
		{
			RestoreAsActors( Class );
			UE_LOG( LogGame, Log, TEXT( "%s Class reverted from lightweight back to full buildable actor." ), *Class->GetName() );
		}
	}
	UE_LOG( LogGame, Log, TEXT( "Apply Lightweight Instances from Load took: %.06f seconds" ), FPlatformTime::Seconds() - StartTime );
}

bool AKRLightweightBuildableSubsystem::CanBeLightweight( TSubclassOf<AKRBuildable> buildableClass )
{
	const UAbstractInstanceDataObject* const InstanceData = FindInstanceData( buildableClass );
	return InstanceData && buildableClass.GetDefaultObject()->ManagedByLightweightBuildableSubsystem()
		&& InstanceData->GetInstanceData().ContainsByPredicate( []( const FInstanceData& instance ) { return instance.StaticMesh != nullptr; } );
}

void AKRLightweightBuildableSubsystem::RestoreAsInstances( TSubclassOf<AKRBuildable> buildableClass )
{
	TArray<FRuntimeBuildableInstanceData> WithoutRecipe;
	TArray<FRuntimeBuildableInstanceData>& Lightweights = mRuntimeInstanceData.FindChecked( buildableClass );
	for( int32 Index = 0; Index < Lightweights.Num(); ++Index )
	{
		FRuntimeBuildableInstanceData& Lightweight = Lightweights[ Index ];
		if( Lightweight.IsValid() )
		{
			continue; // An actor that began play earlier has handed itself over.
		}
		if( !Lightweight.HasRecipe() )
		{
			WithoutRecipe.Add( Lightweight );
			Lightweight.Reset();
			continue;
		}
		ResolveCustomization( Lightweight.CustomizationData );
		AddFromBuildableInstanceData( buildableClass, Lightweight, true, Index );
		AddToGrid( buildableClass, Lightweight, Index );
		if( AKRBlueprintProxy* const Blueprint = Lightweight.BlueprintProxy.Get() )
		{
			Blueprint->RegisterLightweightInstance( buildableClass, Index );
		}
	}
	// The recipe of these has left the content. The actor looks for another one that builds its class, and stays an actor if there is none.
	for( const FRuntimeBuildableInstanceData& Lightweight : WithoutRecipe )
	{
		SpawnAsActor( *GetWorld(), buildableClass, Lightweight );
	}
}

void AKRLightweightBuildableSubsystem::RestoreAsActors( TSubclassOf<AKRBuildable> buildableClass )
{
	const TArray<FRuntimeBuildableInstanceData> Lightweights = MoveTemp( mRuntimeInstanceData.FindChecked( buildableClass ) );
	mRuntimeInstanceData.Remove( buildableClass );

	for( const FRuntimeBuildableInstanceData& Lightweight : Lightweights )
	{
		SpawnAsActor( *GetWorld(), buildableClass, Lightweight );
	}
}
