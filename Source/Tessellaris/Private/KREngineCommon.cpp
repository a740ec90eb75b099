/*
 * Creates the atmosphere updater when the engine starts, ticks it each frame and answers one
 * console command. Init has to run before Tick, which checks for the updater. The command takes a
 * snapshot of loaded textures that are not UTexture2D, then prints them with sums per LOD group.
 */
#include "KREngineCommon.h"

#include "Atmosphere/KRAtmosphereUpdater.h"
#include "Engine/Engine.h"
#include "Engine/Texture2D.h"
#include "Misc/OutputDevice.h"
#include "Misc/Parse.h"
#include "UObject/UObjectIterator.h"
#include UE_INLINE_GENERATED_CPP_BY_NAME( KREngineCommon )

namespace
{
	struct FTextureStats
	{
		int32 Width;
		int32 Height;
		int64 Size; // bytes in memory
		int32 LODGroup;
		FString Name;
		FString Type;
	};

	// Divides by 1024 twice, so 1572864 bytes give 1.5.
	double ToMegabytes( int64 Bytes ) { return double( Bytes ) / 1024.0 / 1024.0; }

	TArray<FTextureStats> GatherHiddenTextures()
	{
		TArray<FTextureStats> Textures;
		for( TObjectIterator<UTexture> It; It; ++It )
		{
			const UTexture* Texture = *It;
			// Class default objects are left out because they are templates. IsA also matches
			// derived classes, so subclasses of UTexture2D are left out too.
			if( !Texture->HasAnyFlags( RF_ClassDefaultObject ) && !Texture->IsA<UTexture2D>() )
			{
				Textures.Add( { int32( Texture->GetSurfaceWidth() ), int32( Texture->GetSurfaceHeight() ), Texture->CalcTextureMemorySize(),
					int32( Texture->LODGroup ), Texture->GetPathName(), Texture->GetClass()->GetName() } );
			}
		}
		// The largest textures come first in the listing.
		Textures.Sort( []( const FTextureStats& A, const FTextureStats& B ) { return A.Size > B.Size; } );
		return Textures;
	}
}

void FKREngineCommon::Init( UEngine* InEngine, IEngineLoop* EngineLoop )
{
	check( InEngine );
	Engine = InEngine;
	AtmosphereUpdater = NewObject<UKRAtmosphereUpdater>( InEngine );
	UKRAtmosphereUpdater::AtmosphereUpdaterStatic = AtmosphereUpdater;
}

void FKREngineCommon::Tick( float DeltaSeconds )
{
	check( AtmosphereUpdater );
	AtmosphereUpdater->Tick( DeltaSeconds );
}

bool FKREngineCommon::Exec( UWorld* World, const TCHAR* Command, FOutputDevice& Ar )
{
	// A match moves Command past the name, so the handler receives what follows it. Without a
	// match the result is false and the caller can try other handlers.
	if( FParse::Command( &Command, TEXT( "ListHiddenTextures" ) ) )
	{
		HandleHiddenTextureStatsCommand( Command, Ar );
		return true;
	}
	return false;
}

void FKREngineCommon::HandleHiddenTextureStatsCommand( const TCHAR* Command, FOutputDevice& Ar )
{
	Ar.Logf( TEXT( "Listing Hidden textures." ) );

	const TArray<FTextureStats> Textures = GatherHiddenTextures();
	const TArray<FString>& GroupNames = UTexture::GetTextureGroupNames();
	TArray<int64> GroupSizes;
	// One zeroed sum per group name lets LODGroup serve directly as the index.
	GroupSizes.SetNumZeroed( GroupNames.Num() );
	int64 TotalSize = 0;

	Ar.Logf( TEXT( "MaxAllowedSize: Width x Height (Size in KB), LODGroup, Name (Type)" ) );
	for( const FTextureStats& Texture : Textures )
	{
		// An index without a name is printed as INVALID and added to the total alone, so the group
		// sums can come to less than the total.
		const bool IsGroupKnown = GroupNames.IsValidIndex( Texture.LODGroup );
		// The division drops the remainder: 1536 bytes are shown as 1 KB.
		Ar.Logf( TEXT( "%ix%i (%lli KB), %s, %s (%s)" ), Texture.Width, Texture.Height, Texture.Size / 1024,
			IsGroupKnown ? *GroupNames[ Texture.LODGroup ] : TEXT( "INVALID" ), *Texture.Name, *Texture.Type );

		TotalSize += Texture.Size;
		if( IsGroupKnown )
		{
			GroupSizes[ Texture.LODGroup ] += Texture.Size;
		}
	}

	Ar.Logf( TEXT( "Total size: InMem= %.2f MB Count=%d" ), ToMegabytes( TotalSize ), Textures.Num() );
	for( int32 Group = 0; Group < GroupNames.Num(); ++Group )
	{
		if( GroupSizes[ Group ] != 0 )
		{
			Ar.Logf( TEXT( "Total %s size: InMem= %.2f MB" ), *GroupNames[ Group ], ToMegabytes( GroupSizes[ Group ] ) );
		}
	}
}
