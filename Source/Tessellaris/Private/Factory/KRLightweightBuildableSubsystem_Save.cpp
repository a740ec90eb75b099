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

namespace
{
	/** The least that a saved record takes, without its references: ten numbers of the transform, two colours and the pattern rotation. */
	constexpr int64 MinSavedRecordBytes = 10 * sizeof( float ) + 2 * sizeof( FLinearColor ) + sizeof( uint8 );

	/** Writes or reads a reference to a class. Anything but a subclass of T is read as null. */
	template<class T> void SerializeClassReference( FArchive& ar, TSubclassOf<T>& value )
	{
		UObject* Object = value.Get();
		ar << Object;
		if( ar.IsLoading() )
		{
			UClass* const Class = Cast<UClass>( Object );
			value = Class && Class->IsChildOf<T>() ? Class : nullptr;
		}
	}

	/** Writes or reads one record. Writing leaves it untouched, because the save does that on a worker. */
	void SerializeLightweightRecord( FArchive& ar, FRuntimeBuildableInstanceData& record )
	{
		FQuat Rotation = record.Transform.GetRotation();
		FVector Translation = record.Transform.GetTranslation();
		FVector Scale = record.Transform.GetScale3D();
		ar << Rotation << Translation << Scale;

		// The material comes before the pattern, unlike in the structure.
		FFactoryCustomizationData& Paint = record.CustomizationData;
		SerializeClassReference( ar, Paint.SwatchDesc );
		SerializeClassReference( ar, Paint.MaterialDesc );
		SerializeClassReference( ar, Paint.PatternDesc );
		SerializeClassReference( ar, Paint.SkinDesc );
		ar << Paint.OverrideColorData.PrimaryColor << Paint.OverrideColorData.SecondaryColor;
		SerializeClassReference( ar, Paint.OverrideColorData.PaintFinish );
		ar << Paint.PatternRotation;

		SerializeClassReference( ar, record.BuiltWithRecipe );
		UObject* Blueprint = record.BlueprintProxy.Get();
		ar << Blueprint;

		if( ar.IsLoading() )
		{
			record.Transform = FTransform( Rotation, Translation, Scale );
			record.BlueprintProxy = Cast<AKRBlueprintProxy>( Blueprint );
		}
	}

	/** Reads the records of one class, leaving out the empty slots. After an error, returns those that were read whole. */
	TArray<FRuntimeBuildableInstanceData> LoadLightweightRecordArray( FArchive& ar )
	{
		TArray<FRuntimeBuildableInstanceData> Records;
		int32 Num = 0;
		ar << Num;
		if( !CheckArchiveCount( ar, Num, MinSavedRecordBytes ) )
		{
			return Records;
		}

		Records.Reserve( Num );
		for( int32 Count = 0; Count < Num && !ar.IsError(); ++Count )
		{
			FRuntimeBuildableInstanceData Record;
			SerializeLightweightRecord( ar, Record );
			if( !ar.IsError() && Record.HasRecipe() && !Record.Transform.ContainsNaN() )
			{
				Records.Add( MoveTemp( Record ) );
			}
		}
		return Records;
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
		LoadRecords( ar );
		return;
	}

	ar.UsingCustomVersion( FRuntimeBuildableInstanceDataVersion::GUID );
	int32 NumClasses = mRuntimeInstanceData.Num();
	ar << NumClasses;
	for( auto& Entry : mRuntimeInstanceData )
	{
		SerializeClassReference( ar, Entry.Key );
		int32 NumRecords = Entry.Value.Num();
		ar << NumRecords;
		for( FRuntimeBuildableInstanceData& Record : Entry.Value )
		{
			SerializeLightweightRecord( ar, Record );
		}
	}
}

void AKRLightweightBuildableSubsystem::LoadRecords( FArchive& ar )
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
		TArray<FRuntimeBuildableInstanceData> Records = LoadLightweightRecordArray( ar );
		if( Class && !Class->HasAnyClassFlags( CLASS_Abstract ) )
		{
			mRuntimeInstanceData.FindOrAdd( Class ) = MoveTemp( Records );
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
	TArray<FRuntimeBuildableInstanceData>& Records = mRuntimeInstanceData.FindChecked( buildableClass );
	for( int32 Index = 0; Index < Records.Num(); ++Index )
	{
		FRuntimeBuildableInstanceData& Record = Records[ Index ];
		if( Record.IsValid() )
		{
			continue; // An actor that began play earlier has handed itself over.
		}
		ResolveCustomization( Record.CustomizationData );
		AddFromBuildableInstanceData( buildableClass, Record, true, Index );
		AddToGrid( buildableClass, Record, Index );
		if( AKRBlueprintProxy* const Blueprint = Record.BlueprintProxy.Get() )
		{
			Blueprint->RegisterLightweightInstance( buildableClass, Index );
		}
	}
}

void AKRLightweightBuildableSubsystem::RestoreAsActors( TSubclassOf<AKRBuildable> buildableClass )
{
	const TArray<FRuntimeBuildableInstanceData> Records = MoveTemp( mRuntimeInstanceData.FindChecked( buildableClass ) );
	mRuntimeInstanceData.Remove( buildableClass );

	for( const FRuntimeBuildableInstanceData& Record : Records )
	{
		AKRBuildable* const Buildable = GetWorld()->SpawnActorDeferred<AKRBuildable>(
			buildableClass, Record.Transform, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
		if( Buildable )
		{
			// BeginPlay registers the building with its blueprint, so both must be set before it.
			Buildable->SetBuiltWithRecipe( Record.BuiltWithRecipe );
			Buildable->SetBlueprintProxy( Record.BlueprintProxy.Get() );
			Buildable->FinishSpawning( Record.Transform );
			Buildable->SetCustomizationData_Native( Record.CustomizationData );
		}
	}
}
