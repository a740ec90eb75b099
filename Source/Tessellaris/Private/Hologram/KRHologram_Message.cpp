/*
 * Turns a hologram and its children into a byte payload, and rebuilds them from one. The client
 * writes with WriteConstructMessage and the server reads with ReadConstructMessage;
 * SetupPendingConstructionHologram runs the same payload through memory to make a local copy.
 * Saving and loading share SerializeConstructMessage, which handles the children first and then
 * the hologram's own marked properties, so both directions must keep that order. The transform is
 * stored in properties before writing and applied to the actor only after reading has succeeded.
 */
#include "Hologram/KRHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "EngineDefines.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/Pawn.h"
#include "Hologram/KRConstructHologramMessage.h"
#include "KRLogCategories.h"
#include "KRMarkedProperties.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRBuildDescriptor.h"
#include "Save/KRArchiveCount.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "TimerManager.h"
#include "UObject/CoreNet.h"
#include "UObject/UnrealType.h"

namespace
{
	constexpr int64 InitialPayloadBits = 1024;
	constexpr float PendingConstructionTimeout = 60.f;

	// A hologram without a parent gives 0, its child 1, and a child of that child 2.
	int32 CountParentHolograms( const AKRHologram& hologram )
	{
		return hologram.GetParentHologram() ? CountParentHolograms( *hologram.GetParentHologram() ) + 1 : 0;
	}

	/** Makes an object reference, or those in an array, follow from one object to another. One that cannot hold the new object is cleared. */
	void RedirectReferences( const FProperty& property, void* value, const UObject& from, UObject& to )
	{
		// Only arrays and plain object references are followed. References inside maps, sets or
		// structs stay as they are and have to be updated by the caller.
		if( const FArrayProperty* const ArrayProperty = CastField<FArrayProperty>( &property ) )
		{
			FScriptArrayHelper Array( ArrayProperty, value );
			for( int32 Index = 0; Index < Array.Num(); ++Index )
			{
				RedirectReferences( *ArrayProperty->Inner, Array.GetRawPtr( Index ), from, to );
			}
		}
		else if( const FObjectProperty* const Reference = CastField<FObjectProperty>( &property ) )
		{
			if( Reference->GetObjectPropertyValue( value ) == &from )
			{
				Reference->SetObjectPropertyValue( value, to.IsA( Reference->PropertyClass ) ? &to : nullptr );
			}
		}
	}
}

// --- Between client and server ---

void AKRHologram::WriteConstructMessage( FConstructHologramMessage& out_message, UPackageMap* packageMap )
{
	// The receiver places the hologram by mConstructionPosition and mConstructionRotation, so
	// these must be taken from the actor before anything is written.
	PreConstructMessageSerialization();

	FNetBitWriter Writer( packageMap, InitialPayloadBits );
	FKRHologramConstructionArchive Archive( this, Writer );
	SerializeConstructMessage( Archive, out_message.ConstructionID );

	out_message.SerializedHologramData = TArray<uint8>( Writer.GetData(), static_cast<int32>( Writer.GetNumBytes() ) );
	// The byte count is rounded up, so the exact bit count travels along. 13 bits fill 2 bytes,
	// and the reader must stop at 13, not 16.
	out_message.NumBits = Writer.GetNumBits();
}

bool AKRHologram::ReadConstructMessage( const FConstructHologramMessage& message, UPackageMap* packageMap )
{
	// The bit count comes with the message and must not reach past its data: 3 bytes allow at most
	// 24 bits. The product is calculated in 64 bits so that it cannot overflow.
	if( message.NumBits < 0 || message.NumBits > int64( message.SerializedHologramData.Num() ) * 8 )
	{
		return false;
	}

	// Kept aside because reading may overwrite the property. It is put back below even if the
	// payload turns out to be bad.
	APawn* const Builder = mConstructionInstigator;
	FNetBitReader Reader( packageMap, message.SerializedHologramData.GetData(), message.NumBits );
	FKRHologramConstructionArchive Archive( this, Reader );
	SerializeConstructMessage( Archive, message.ConstructionID );

	// Who builds, and in which designer, is not for the client to say.
	ForEachInTree(
		[ Builder ]( AKRHologram& hologram )
		{
			hologram.mConstructionInstigator = Builder;
			hologram.mBlueprintDesigner = hologram.FindBlueprintDesignerAt( hologram.mConstructionPosition );
		} );
	if( Archive.IsError() )
	{
		return false;
	}

	PostConstructMessageDeserialization();

	// The server refunds and dismantles the target of the envelope, so no hologram may take over the links of another.
	ForEachInTree(
		[ this, &message ]( AKRHologram& hologram )
		{
			// A client can also name a default object, or an actor that has been destroyed.
			AActor* const Target = &hologram == this ? message.UpgradeActor.Get() : nullptr;
			const bool IsOutOfPlay = Target && !( IsValid( Target ) && Target->HasActorBegunPlay() );
			// An unusable target does not make the read fail. The hologram gets a disqualifier
			// instead, and the method still returns true.
			if( !hologram.TakeUpgradeTargetFromMessage( IsOutOfPlay ? nullptr : Target ) || IsOutOfPlay )
			{
				hologram.AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
			}
			// An upgrade has moved the hologram to its target.
			hologram.mBlueprintDesigner = hologram.FindBlueprintDesignerAt( hologram.GetActorLocation() );
			hologram.CheckAllowedInBlueprintDesigner();
		} );
	return true;
}

// --- The payload ---

void AKRHologram::PreConstructMessageSerialization()
{
	mConstructionPosition = GetActorLocation();
	mConstructionRotation = GetActorRotation();
	ForEachChild( []( AKRHologram& child ) { child.PreConstructMessageSerialization(); } );
}

void AKRHologram::SerializeConstructMessage( FArchive& ar, FNetConstructionID id )
{
	// Bytes can only be read back in the order in which they were written. With the children
	// first, they already exist when the hologram's own properties are read.
	if( ar.IsSaving() )
	{
		WriteChildren( ar, id );
		KRMarkedProperties::Write( ar, *this );
		return;
	}

	ReadChildren( ar, id );
	KRMarkedProperties::Read( ar, *this );
	// The error is set on the archive that the whole tree shares, so the parents stop as well.
	if( !ar.IsError() && !AreConstructMessageValuesValid() )
	{
		ar.SetError();
	}

	// A message that fails half way leaves values behind as well, and the server goes on placing this hologram.
	LimitConstructMessageValues();
	if( !ar.IsError() )
	{
		KRMarkedProperties::CallNotifies( *this );
	}
}

void AKRHologram::LimitConstructMessageValues()
{
	mScrollRotation = WrapScrollRotation( mScrollRotation );
	// Brings each angle into the range around zero, so 270 degrees becomes -90.
	mConstructionRotation.Normalize();
	for( FVector* const Location : { &mConstructionPosition, &mHologramLockLocation, &mHologramNudgeOffset } )
	{
		*Location = Location->BoundToCube( HALF_WORLD_MAX );
	}
}

void AKRHologram::PostConstructMessageDeserialization()
{
	// The parent is placed before its children, and each child then takes its own stored world
	// position. Disabled children are not touched.
	SetActorLocationAndRotation( mConstructionPosition, mConstructionRotation );
	OnHologramTransformUpdated();
	SetActorHiddenInGame( false );
	ForEachEnabledChild( []( AKRHologram& child ) { child.PostConstructMessageDeserialization(); } );
}

// --- Children ---

void AKRHologram::WriteChildren( FArchive& ar, FNetConstructionID id )
{
	TArray<AKRHologram*> Sent;
	// The children are collected first because their number has to precede them. Each may appear
	// only once, since the reader refuses a repeated name.
	ForEachEnabledChild( [ &Sent ]( AKRHologram& child ) { Sent.AddUnique( &child ); } );

	int32 NumChildren = Sent.Num();
	ar << NumChildren;
	for( AKRHologram* const Child : Sent )
	{
		UClass* Recipe = Child->mRecipe;
		check( Recipe );
		ar << Child->mHologramNameWithinParent;
		KRMarkedProperties::SerializeClass( ar, Recipe, UKRRecipe::StaticClass() );
		Child->SerializeConstructMessage( ar, id );
	}
}

void AKRHologram::ReadChildren( FArchive& ar, FNetConstructionID id )
{
	// Each child that the message names is enabled again by its own payload.
	ForEachChild( []( AKRHologram& child ) { child.SetDisabled( true ); } );

	int32 NumChildren = 0;
	ar << NumChildren;
	// The number comes from the message, so it is checked before the loop relies on it.
	if( !CheckArchiveCount( ar, NumChildren ) )
	{
		return;
	}

	TArray<FName> Names;
	for( int32 Index = 0; Index < NumChildren && !ar.IsError(); ++Index )
	{
		FName Name;
		UClass* Recipe = nullptr;
		ar << Name;
		KRMarkedProperties::SerializeClass( ar, Recipe, UKRRecipe::StaticClass() );

		AKRHologram* const Child = ar.IsError() || Names.Contains( Name ) ? nullptr : FindOrSpawnSentChild( Name, Recipe );
		if( !Child )
		{
			// Without a child to read the payload, there is no telling where the next child
			// starts, so the rest of the message is given up.
			ar.SetError();
			return;
		}
		Names.Add( Name );
		Child->SerializeConstructMessage( ar, id );
	}
}

// Returns the child that a message names, reusing, replacing or spawning one as needed. Null means
// that the child is refused, which the caller turns into an archive error.
AKRHologram* AKRHologram::FindOrSpawnSentChild( FName name, TSubclassOf<UKRRecipe> recipe )
{
	const auto LogMissingRecipe = [ & ]
	{
		UE_LOG( LogHologram, Error,
			TEXT( "Failed to spawn a child hologram '%s' of '%s' during construction message deserialization as there was no recipe provided" ),
			*name.ToString(), *GetFullName() );
	};
	if( !CanSpawnHologramFromRecipe( recipe ) )
	{
		LogMissingRecipe();
		return nullptr;
	}

	const UClass* const SentClass = UKRBuildDescriptor::GetHologramClass( UKRRecipe::GetDescriptorForRecipe( recipe ).Get() );
	const UClass* const AllowedClass = GetAllowedChildClass( name );
	// The name must be one that this hologram accepts, the class must fit it, and the tree must
	// not get too deep. If MaxChildDepth were 2, the root at depth 0 and its child at depth 1
	// could have children, but a hologram at depth 2 could not.
	if( !AllowedClass || !SentClass->IsChildOf( AllowedClass ) || CountParentHolograms( *this ) >= MaxChildDepth )
	{
		UE_LOG(
			LogHologram, Error, TEXT( "The hologram '%s' cannot have a child '%s' of class '%s'." ), *GetFullName(), *name.ToString(), *SentClass->GetName() );
		return nullptr;
	}

	AKRHologram* const Existing = FindChildHologramByName( name );
	// A child with the same recipe is kept and just receives the new values. One with another
	// recipe is replaced further down.
	if( IsValid( Existing ) && Existing->mRecipe == recipe )
	{
		return Existing;
	}

	AKRHologram* const Child = SpawnHologramFromRecipe( recipe, GetOwner(), GetActorLocation() );
	if( !Child )
	{
		LogMissingRecipe();
		return nullptr;
	}
	// Disqualifiers picked up while spawning say nothing about where the message will put the
	// child.
	Child->ResetConstructDisqualifiers();
	if( IsValid( Existing ) )
	{
		ReplaceChild( *Existing, *Child );
	}
	else
	{
		AddChild( Child, name );
	}
	return Child;
}

void AKRHologram::ReplaceChild( AKRHologram& oldChild, AKRHologram& newChild )
{
	// The lookup by name is not reached by the redirection below, so the old entry is removed by
	// hand before the new child takes over the name.
	mChildrenNameLookupMap.Remove( oldChild.mHologramNameWithinParent );
	AddChild( &newChild, oldChild.mHologramNameWithinParent );

	// mChildren is redirected like any other property, which gives the new child the old one's turn in the order of construction.
	mChildren.Pop();
	// With children A, B, C and D replacing B, adding gives A, B, C, D, the Pop restores A, B, C,
	// and this loop makes it A, D, C. Other properties that pointed to B now point to D, or to
	// nothing if D does not fit their type.
	for( TFieldIterator<FProperty> It( GetClass() ); It; ++It )
	{
		for( int32 Index = 0; Index < It->ArrayDim; ++Index )
		{
			RedirectReferences( **It, It->ContainerPtrToValuePtr<void>( this, Index ), oldChild, newChild );
		}
	}
	oldChild.Destroy();
}

// --- The pending copy ---

void AKRHologram::SetupPendingConstructionHologram( AKRHologram* from )
{
	const auto SerializeLocally = []( AKRHologram& hologram, FArchive& bytes )
	{
		// There is no package map here, so object references and names are stored as text. With
		// false, an object that is not in memory is not loaded.
		FObjectAndNameAsStringProxyArchive Strings( bytes, false );
		FKRHologramConstructionArchive Archive( &hologram, Strings );
		hologram.SerializeConstructMessage( Archive, FNetConstructionID() );
	};

	TArray<uint8> Bytes;
	FMemoryWriter Writer( Bytes );
	// Stores the source's current transform, which this copy is then moved to by
	// PostConstructMessageDeserialization.
	from->PreConstructMessageSerialization();
	SerializeLocally( *from, Writer );

	FMemoryReader Reader( Bytes );
	SerializeLocally( *this, Reader );
	PostConstructMessageDeserialization();

	SetPlacementMaterialState( EHologramMaterialState::HMS_OK );
	GetWorldTimerManager().SetTimer( mPendingConstructionTimeoutHandle, this, &AKRHologram::OnPendingConstructionHologramTimeout, PendingConstructionTimeout );
}

void AKRHologram::OnPendingConstructionHologramTimeout()
{
	// Runs if the copy is still waiting after PendingConstructionTimeout, which is 60 seconds. The
	// subsystem finds it by mConstructionID; without a subsystem only the warning is logged.
	if( AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get( GetWorld() ) )
	{
		Subsystem->RemovePendingConstructionHologram( mConstructionID );
	}
	UE_LOG( LogTemp, Warning, TEXT( "(%s) pending Hologram was timed out" ), *GetName() );
}
