// The parts of a save that the session reads and writes for others: arrays of objects, and references in divided worlds.

#include "Save/KRSaveSession.h"

#include "Engine/World.h"
#include "KRWorldSettings.h"
#include "Save/FWPSaveDataMigrationContext.h"
#include "Save/KRArchiveCount.h"

TMap<UObject*, int32> UKRSaveSession::mObjectToSerailizedVersion;
int32 UKRSaveSession::mRedirectedSingletonCount = 0;

namespace
{
	/** Larger arrays from a peer are no honest ones. */
	constexpr int32 MaxNumOverNetwork = 2097152;

	/** An entry without any text: its kind, three empty texts and that of the outer. */
	constexpr int64 SmallestEntry = 5 * sizeof( int32 );
}

bool UKRSaveSession::SerializeTableOfContents( FArchive& tocProxy, TArray<UObject*>& out_objects )
{
	out_objects.Reset();
	int32 Num = 0;
	tocProxy << Num;
	if( !CheckArchiveCount( tocProxy, Num, SmallestEntry ) )
	{
		return false;
	}
	out_objects.Reserve( Num );
	for( int32 Index = 0; Index < Num; ++Index )
	{
		UObject* Object = nullptr;
		tocProxy << Object;
		if( tocProxy.IsError() )
		{
			return false;
		}
		out_objects.Add( Object );
	}
	return true;
}

void UKRSaveSession::SerializeObjectArrayInPlace( FArchive& ar, TArray<UObject*>& objects )
{
	int32 Num = objects.Num();
	ar << Num;
	const bool IsOfOtherObjects = Num != objects.Num();
	if( ar.IsError() || IsOfOtherObjects || ( ar.IsNetArchive() && Num > MaxNumOverNetwork ) )
	{
		ar.SetError();
		return;
	}
	for( UObject*& Object : objects )
	{
		ar << Object;
		if( ar.IsError() )
		{
			return;
		}
	}
}

FObjectReferenceDisc UKRSaveSession::FixupObjectReferenceForPartitionedWorld( const FObjectReferenceDisc& reference, const AKRWorldSettings* worldSettings )
{
	FObjectReferenceDisc Fixed = reference;
	if( !reference.LevelName.IsEmpty() )
	{
		const FString WorldName = worldSettings->GetWorld()->GetName();
		const FWPCellIdentifier* const Cell = FWPSaveDataMigrationContext::FindCell( reference, worldSettings );
		Fixed.LevelName = Cell && !Cell->CellName.IsNone() ? Cell->CellName.ToString() : WorldName;
		Fixed.PathName = FString::Printf( TEXT( "%s:%s" ), *WorldName, *reference.GetSubPathString() );
	}
	return Fixed;
}
