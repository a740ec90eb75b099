#include "Save/SavedObjectCopies.h"

#include "Async/ParallelFor.h"
#include "Engine/Level.h"
#include "GameFramework/Actor.h"
#include "HAL/PlatformMisc.h"
#include "Save/ForEachPrefetched.h"
#include "Save/ForEachUniqueID.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveArchiveProxies.h"
#include "Save/KRSaveInterface.h"
#include "Save/KRSaveRecords.h"
#include "Save/ObjectReaderFName.h"
#include "Serialization/ArchiveUObject.h"
#include "Serialization/MemoryWriter.h"

#include <algorithm>
#include <utility>

namespace
{
	/** Stands for an object: the unique ID of a copied one, or the complement of an index in the others of its chunk. It takes the room of an address. */
	using FNumber = int64;
	static_assert( sizeof( FNumber ) == sizeof( UObject* ) );
}

/** An object's entry in the table of contents, and where its data ends in its chunk. */
struct FSavedObjectCopies::FCopy
{
	FName Name;
	int32 ID;
	/** The ID of a copied object, or the complement of an index in the chunk's outers. */
	int32 Outer;
	int32 ClassName; // An index in the chunk's class names.
	bool IsValid;
	bool IsActor;
	bool NeedTransform = false;
	bool WasPlacedInLevel = false;

	int64 BytesEnd;
	int32 PlacesEnd;
	int32 SizesEnd;

	/** Where the text of a reference to this object lies in mReferences. */
	int64 ReferenceBegin = 0;
	int32 ReferenceSize = 0;
};

/** A size that was written in front of what it counts. It grows with the text of the references in between. */
struct FSavedObjectCopies::FSize
{
	int64 Place;
	int64 End;
};

/** What a chunk holds of the data of one object. */
struct FSavedObjectCopies::FPart
{
	/** The bytes of the whole chunk, to which all offsets refer. */
	const uint8* Bytes;
	int64 Begin;
	int64 End;
	TConstArrayView<int64> Places;
	TConstArrayView<FSize> Sizes;
};

/** The copies of some objects that follow each other in the save. */
class FSavedObjectCopies::FChunk
{
public:
	void Reset();
	void Take( TConstArrayView<UObject*> objects, const TBitArray<>& isCopied );

	TArray<FCopy> Copies;
	/** The transforms of the actors among them, in order. */
	TArray<FTransform3f> Transforms;
	/** The objects' data in the form of a save, but with an FNumber instead of each reference. */
	TArray64<uint8> Bytes;
	/** Where those numbers stand. */
	TArray<int64> Places;
	TArray<FSize> Sizes;

	/** The references to objects that are not copied. The first is null. */
	TArray<FObjectReferenceDisc> Others;
	/** The outers of copied objects that are not copied themselves, also if they are no longer valid. */
	TArray<FObjectReferenceDisc> Outers;
	TArray<FString> ClassNames;
};

/** Writes the data of copied objects into a chunk. */
class FSavedObjectCopies::FWriter final : public FMemoryArchive
{
public:
	FWriter( FChunk& chunk, const TBitArray<>& isCopied )
		: mChunk( chunk )
		, mIsCopied( isCopied )
	{
		SetIsSaving( true );
	}

	void Write( UObject* object )
	{
		mBegin = mChunk.Bytes.Num();
		mFirstPlace = mChunk.Places.Num();
		const int32 FirstSize = mChunk.Sizes.Num();
		mNeedsText = false;

		// An object that cannot be written costs no other its data.
		ClearError();
		Seek( 0 );
		SetUpForSavedState( *this, object );
		object->Serialize( *this );
		if( mNeedsText )
		{
			TArray<uint8> Text;
			FObjectWriterFName( object, Text, FSaveCustomVersion::LatestVersion );
			mChunk.Bytes.SetNum( mBegin, EAllowShrinking::No );
			mChunk.Places.SetNum( mFirstPlace, EAllowShrinking::No );
			mChunk.Sizes.SetNum( FirstSize, EAllowShrinking::No );
			mChunk.Bytes.Append( Text.GetData(), Text.Num() );
		}
	}

	/** Replaces the addresses of all referenced objects by their numbers. It waits until all are known, so that their memory can be prefetched. */
	void NumberReferences()
	{
		TArray<UObject*> Objects;
		Objects.SetNumUninitialized( mChunk.Places.Num() );
		for( int32 Index = 0; Index < Objects.Num(); ++Index )
		{
			FMemory::Memcpy( &Objects[ Index ], mChunk.Bytes.GetData() + mChunk.Places[ Index ], sizeof( UObject* ) );
		}
		const int64* Place = mChunk.Places.GetData();
		ForEachPrefetched( Objects,
			[ & ]( const UObject* object )
			{
				const FNumber Number = IsValid( object ) ? GetNumber( object ) : ~FNumber( 0 );
				FMemory::Memcpy( mChunk.Bytes.GetData() + *Place++, &Number, sizeof( Number ) );
			} );
	}

	int32 FindOuter( const UObject* object )
	{
		return FindOrAdd( object, mOuters, mChunk.Outers,
			[]( const UObject* outer, FObjectReferenceDisc& out_reference )
			{
				out_reference.Set( FObjectReferenceDisc::FindOuterLevel( outer ) );
				FObjectReferenceDisc::GetRelativePath( outer, out_reference.PathName );
			} );
	}

	int32 FindClassName( const UClass* objectClass )
	{
		return FindOrAdd( objectClass, mClasses, mChunk.ClassNames, []( const UObject* type, FString& out_name ) { type->GetPathName( nullptr, out_name ); } );
	}

	using FMemoryArchive::operator<<;
	FArchive& operator<<( UObject*& value ) override
	{
		if( !IsError() )
		{
			mNeedsText |= Offset != mChunk.Bytes.Num();
			mChunk.Places.Add( Offset );
			Serialize( &value, sizeof( value ) );
		}
		return *this;
	}
	FArchive& operator<<( FObjectPtr& value ) override { return FArchiveUObject::SerializeObjectPtr( *this, value ); }
	FArchive& operator<<( FLazyObjectPtr& value ) override { return FArchiveUObject::SerializeLazyObjectPtr( *this, value ); }
	FArchive& operator<<( FWeakObjectPtr& value ) override { return FArchiveUObject::SerializeWeakObjectPtr( *this, value ); }
	FArchive& operator<<( FSoftObjectPtr& value ) override { return FArchiveUObject::SerializeSoftObjectPtr( *this, value ); }
	FArchive& operator<<( FSoftObjectPath& value ) override { return FArchiveUObject::SerializeSoftObjectPath( *this, value ); }
	bool HasNamesAsText() const { return true; } // Lets an engine that checks for it reuse names that it has already seen.
	FString GetArchiveName() const override { return TEXT( "FSavedObjectCopies" ); }
	int64 TotalSize() override { return mChunk.Bytes.Num() - mBegin; }
	int64 Tell() override { return Offset - mBegin; }
	void Seek( int64 position ) override { Offset = mBegin + position; }

	void Serialize( void* data, int64 num ) override
	{
		if( IsError() )
		{
			return;
		}
		const int64 End = mChunk.Bytes.Num();
		if( Offset == End )
		{
			mChunk.Bytes.AddUninitialized( num );
		}
		else
		{
			if( mChunk.Places.Num() > mFirstPlace && mChunk.Places.Last() + int64( sizeof( FNumber ) ) > Offset )
			{
				NoteChange( data, num );
			}
			mChunk.Bytes.AddUninitialized( FMath::Max<int64>( Offset + num - End, 0 ) );
		}
		uint8* const Out = mChunk.Bytes.GetData() + Offset;
		switch( num ) // Most values are single numbers, whose copies need no call.
		{
		case 4: FMemory::Memcpy( Out, data, 4 ); break;
		case 8: FMemory::Memcpy( Out, data, 8 ); break;
		default: FMemory::Memcpy( Out, data, num );
		}
		Offset += num;
	}

private:
	/**
	 * Prepares for new bytes in front of references, or in their place. Whoever goes back mostly fills in the size of what he has written since, which can
	 * be corrected later. It could also be a number of objects or a position. Then the object is written with its text at once.
	 */
	void NoteChange( const void* data, int64 num )
	{
		const TConstArrayView<int64> Places = MakeArrayView( mChunk.Places ).RightChop( mFirstPlace );
		const int64* const NextPlace = std::upper_bound( Places.begin(), Places.end(), Offset - int64( sizeof( FNumber ) ) );
		const int64 End = mChunk.Bytes.Num();
		int32 Size = 0;
		FMemory::Memcpy( &Size, data, FMath::Min<int64>( num, sizeof( Size ) ) );
		if( num == sizeof( Size ) && Offset + num <= End - Size && NextPlace != Places.end() && End - Size <= *NextPlace )
		{
			mChunk.Sizes.Add( { Offset, End } );
		}
		else
		{
			mNeedsText = true;
		}
	}

	FNumber GetNumber( const UObject* object )
	{
		const int32 ID = int32( object->GetUniqueID() );
		if( ID < mIsCopied.Num() && mIsCopied[ ID ] )
		{
			return ID;
		}
		return ~FindOrAdd( object, mOthers, mChunk.Others,
			[]( const UObject* other, FObjectReferenceDisc& out_reference ) { out_reference.Set( IsDismantled( other ) ? nullptr : other ); } );
	}

	using FIndices = TMap<const UObject*, int32>;

	template<class T, class MakeType> static int32 FindOrAdd( const UObject* object, FIndices& indices, TArray<T>& out_list, MakeType&& make )
	{
		if( const int32* const Known = indices.Find( object ) )
		{
			return *Known;
		}
		make( object, out_list.AddDefaulted_GetRef() );
		return indices.Add( object, out_list.Num() - 1 );
	}

	FChunk& mChunk;
	const TBitArray<>& mIsCopied;
	/** Where the data of the present object begins, and its references. */
	int64 mBegin = 0;
	int32 mFirstPlace = 0;
	/** Whether the text of the references in the present object cannot be put in later, because of how the object has changed its data. */
	bool mNeedsText = false;
	FIndices mOthers, mOuters, mClasses;
};

// ---------------------------------------------------------------------------------------------------------------------
// While the game stands still

void FSavedObjectCopies::FChunk::Reset()
{
	Copies.Reset();
	Transforms.Reset();
	Bytes.Reset();
	Places.Reset();
	Sizes.Reset();
	Others.Reset();
	Outers.Reset();
	ClassNames.Reset();
}

void FSavedObjectCopies::FChunk::Take( TConstArrayView<UObject*> objects, const TBitArray<>& isCopied )
{
	Reset();
	Others.AddDefaulted();
	Copies.Reserve( objects.Num() );
	FWriter Writer( *this, isCopied );
	ForEachWhollyPrefetched( objects,
		[ & ]( UObject* object )
		{
			const UObject* const Outer = object->GetOuter();
			const int32 OuterID = int32( Outer->GetUniqueID() );
			const AActor* const Actor = Cast<AActor>( object );

			FCopy& Copy = Copies.AddDefaulted_GetRef();
			Copy.Name = object->GetFName();
			Copy.ID = int32( object->GetUniqueID() );
			Copy.Outer = OuterID < isCopied.Num() && isCopied[ OuterID ] ? OuterID : ~Writer.FindOuter( Outer );
			Copy.ClassName = Writer.FindClassName( object->GetClass() );
			Copy.IsValid = IsValid( object );
			Copy.IsActor = Actor != nullptr;
			if( Actor )
			{
				Copy.NeedTransform = IKRSaveInterface::Execute_NeedTransform( object );
				Copy.WasPlacedInLevel = object->HasAnyFlags( RF_WasLoaded );
				Transforms.Add( FTransform3f( Actor->GetActorTransform() ) );
			}
			Writer.Write( object );
			Copy.BytesEnd = Bytes.Num();
			Copy.PlacesEnd = Places.Num();
			Copy.SizesEnd = Sizes.Num();
		} );
	Writer.NumberReferences();
}

FSavedObjectCopies::FSavedObjectCopies() = default;
FSavedObjectCopies::~FSavedObjectCopies() = default;

void FSavedObjectCopies::Prepare( int32 numObjects, int32 chunkSize )
{
	// Each chunk writes the text of its classes anew, so larger ones than those of a serialization shorten the pause.
	constexpr int32 Growth = 5;
	mNumObjects = numObjects;
	mChunkSize = FMath::Min( chunkSize, MAX_int32 / Growth ) * Growth;
	mNumChunks = FMath::DivideAndRoundUp( mNumObjects, mChunkSize );
	while( mChunks.Num() < mNumChunks )
	{
		mChunks.Add( MakeUnique<FChunk>() );
	}
}

void FSavedObjectCopies::Reserve( const FSavedObjects& saved, int32 chunkSize )
{
	FKRMemoryReader64 Reader( saved.DataBlob64 );
	int32 NumObjects = 0;
	Reader << NumObjects;
	Prepare( NumObjects, chunkSize );
	FObjectSaveData Data;
	for( int32 Index = 0; Index < NumObjects; ++Index )
	{
		Reader << Data;
		mChunks[ Index / mChunkSize ]->Bytes.AddZeroed( Data.Bytes.Num() ); // The zeros make the system provide the memory.
	}
	for( int32 Index = 0; Index < mNumChunks; ++Index )
	{
		mChunks[ Index ]->Reset();
	}
}

void FSavedObjectCopies::Take( const TArray<UObject*>& objects, int32 chunkSize )
{
	Prepare( objects.Num(), chunkSize );
	mIsCopied.Init( false, mIsCopied.Num() );
	ForEachUniqueID( objects,
		[ this ]( int32 id )
		{
			if( id >= mIsCopied.Num() )
			{
				mIsCopied.SetNum( 2 * id + 1, false );
			}
			mIsCopied[ id ] = true;
		} );
	ParallelFor(
		TEXT( "CopyObjects" ), mNumChunks, 1,
		[ & ]( int32 chunk )
		{
			const int32 Begin = chunk * mChunkSize;
			mChunks[ chunk ]->Take( MakeArrayView( objects.GetData() + Begin, FMath::Min( mChunkSize, mNumObjects - Begin ) ), mIsCopied );
		},
		EParallelForFlags::Unbalanced );
}

// ---------------------------------------------------------------------------------------------------------------------
// While the game goes on

const FSavedObjectCopies::FChunk& FSavedObjectCopies::GetChunk( int32 id ) const { return *mChunks[ mOrder[ id ] / mChunkSize ]; }

const FSavedObjectCopies::FCopy& FSavedObjectCopies::GetCopy( int32 id ) const { return GetChunk( id ).Copies[ mOrder[ id ] % mChunkSize ]; }

void FSavedObjectCopies::GetOuterPath( const FCopy& copy, const FChunk& chunk, FObjectReferenceDisc& out_outer ) const
{
	if( copy.Outer < 0 )
	{
		out_outer = chunk.Outers[ ~copy.Outer ];
		return;
	}
	const FCopy& Outer = GetCopy( copy.Outer );
	GetOuterPath( Outer, GetChunk( copy.Outer ), out_outer );
	out_outer.PathName += TEXT( '.' );
	Outer.Name.AppendString( out_outer.PathName );
}

void FSavedObjectCopies::WriteTableOfContents( FArchive& ar )
{
	FMemoryWriter64 References( mReferences );
	FTableOfContentsEntry Entry;
	FObjectReferenceDisc Outer;
	for( int32 ChunkIndex = 0; ChunkIndex < mNumChunks; ++ChunkIndex )
	{
		FChunk& Chunk = *mChunks[ ChunkIndex ];
		const FTransform3f* Transform = Chunk.Transforms.GetData();
		for( FCopy& Copy : Chunk.Copies )
		{
			GetOuterPath( Copy, Chunk, Outer );
			Entry.IsActor = Copy.IsActor;
			FObjectBaseSaveHeader& Header = Copy.IsActor ? Entry.Actor.ObjectHeader : Entry.Object.BaseHeader;
			Header.ClassName = Chunk.ClassNames[ Copy.ClassName ];
			Header.Reference.Reset();
			if( Copy.IsValid )
			{
				Header.Reference = Outer;
				Header.Reference.PathName += TEXT( '.' );
				Copy.Name.AppendString( Header.Reference.PathName );
			}
			if( Copy.IsActor )
			{
				Entry.Actor.Transform = *Transform++;
				Entry.Actor.NeedTransform = Copy.NeedTransform;
				Entry.Actor.WasPlacedInLevel = Copy.WasPlacedInLevel;
			}
			else
			{
				Entry.Object.OuterPathName = Outer.PathName;
			}
			ar << Entry;
			Copy.ReferenceBegin = References.Tell();
			References << Header.Reference;
			Copy.ReferenceSize = int32( References.Tell() - Copy.ReferenceBegin );
		}
	}
}

void FSavedObjectCopies::WriteData( FArchive& ar ) const
{
	FObjectSaveData Data;
	for( int32 ChunkIndex = 0; ChunkIndex < mNumChunks; ++ChunkIndex )
	{
		const FChunk& Chunk = *mChunks[ ChunkIndex ];
		TArray<TArray<uint8>> Others;
		for( FObjectReferenceDisc Other : Chunk.Others )
		{
			FMemoryWriter Writer( Others.AddDefaulted_GetRef() );
			Writer << Other;
		}
		FPart Part{ Chunk.Bytes.GetData(), 0, 0, { Chunk.Places.GetData(), 0 }, { Chunk.Sizes.GetData(), 0 } };
		for( const FCopy& Copy : Chunk.Copies )
		{
			Part.Begin = std::exchange( Part.End, Copy.BytesEnd );
			Part.Places = { Part.Places.end(), int32( Chunk.Places.GetData() + Copy.PlacesEnd - Part.Places.end() ) };
			Part.Sizes = { Part.Sizes.end(), int32( Chunk.Sizes.GetData() + Copy.SizesEnd - Part.Sizes.end() ) };
			InsertReferences( Part, Others, Data.Bytes );
			ar << Data;
		}
	}
}

void FSavedObjectCopies::InsertReferences( const FPart& part, const TArray<TArray<uint8>>& others, TArray<uint8>& out_bytes ) const
{
	TArray<TConstArrayView<uint8>, TInlineAllocator<64>> Texts;
	TArray<int64, TInlineAllocator<64>> Growth; // By how much the texts before each place are longer than their numbers.
	Growth.Add( 0 );
	for( const int64 Place : part.Places )
	{
		FNumber Number;
		FMemory::Memcpy( &Number, part.Bytes + Place, sizeof( Number ) );
		if( Number < 0 )
		{
			Texts.Add( others[ int32( ~Number ) ] );
		}
		else
		{
			const FCopy& Referenced = GetCopy( int32( Number ) );
			Texts.Emplace( mReferences.GetData() + Referenced.ReferenceBegin, Referenced.ReferenceSize );
		}
		Growth.Add( Growth.Last() + Texts.Last().Num() - int64( sizeof( Number ) ) );
	}

	out_bytes.SetNumUninitialized( int32( part.End - part.Begin + Growth.Last() ), EAllowShrinking::No );
	uint8* Out = out_bytes.GetData();
	const auto Append = [ &Out ]( const uint8* bytes, int64 num )
	{
		FMemory::Memcpy( Out, bytes, num );
		Out += num;
	};
	int64 Begin = part.Begin;
	for( int32 Index = 0; Index < Texts.Num(); ++Index )
	{
		Append( part.Bytes + Begin, part.Places[ Index ] - Begin );
		Append( Texts[ Index ].GetData(), Texts[ Index ].Num() );
		Begin = part.Places[ Index ] + sizeof( FNumber );
	}
	Append( part.Bytes + Begin, part.End - Begin );

	const auto GetGrowthBefore = [ & ]( int64 offset )
	{ return Growth[ int32( std::lower_bound( part.Places.begin(), part.Places.end(), offset ) - part.Places.begin() ) ]; };
	for( const FSize& Size : part.Sizes )
	{
		int32 Num;
		FMemory::Memcpy( &Num, part.Bytes + Size.Place, sizeof( Num ) );
		Num += int32( GetGrowthBefore( Size.End ) - GetGrowthBefore( Size.End - Num ) );
		FMemory::Memcpy( out_bytes.GetData() + ( Size.Place - part.Begin + GetGrowthBefore( Size.Place ) ), &Num, sizeof( Num ) );
	}
}

void FSavedObjectCopies::WriteBlobs( FSavedObjects& out_saved )
{
	mOrder.SetNumUninitialized( mIsCopied.Num(), EAllowShrinking::No );
	for( int32 ChunkIndex = 0, Order = 0; ChunkIndex < mNumChunks; ++ChunkIndex )
	{
		for( const FCopy& Copy : mChunks[ ChunkIndex ]->Copies )
		{
			mOrder[ Copy.ID ] = Order++;
		}
	}
	out_saved.TOCBlob64.Reset();
	out_saved.DataBlob64.Reset();
	FMemoryWriter64 TOCWriter( out_saved.TOCBlob64 );
	FMemoryWriter64 DataWriter( out_saved.DataBlob64 );
	TOCWriter << mNumObjects;
	DataWriter << mNumObjects;
	WriteTableOfContents( TOCWriter );
	WriteData( DataWriter );
	mReferences.Empty();
}
