#include "CoreGlobals.h"
#include "CoreMinimal.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "HAL/FileManager.h"
#include "HAL/IConsoleManager.h"
#include "Misc/DateTime.h"
#include "Misc/OutputDevice.h"
#include "Misc/Paths.h"
#include "Misc/ScopeLock.h"
#include "TimerManager.h"

#include <memory>

// Records how much memory the largest render resources use, frame after frame, and writes the series to a CSV file.

namespace
{
	/** Picks the sizes of the resources out of what the engine's dump writes to the log. */
	class FRHIDebugMessageGatherer : public FOutputDevice
	{
	public:
		~FRHIDebugMessageGatherer() override { GLog->RemoveOutputDevice( this ); }

		void Serialize( const TCHAR* text, ELogVerbosity::Type verbosity, const FName& category ) override
		{
			if( category != FName( TEXT( "RHIResources" ) ) )
			{
				return;
			}
			const FScopeLock Guard( &mLock );
			TArray<FString> Lines;
			FString( text ).ParseIntoArrayLines( Lines );
			for( const FString& Line : Lines )
			{
				TArray<FString> Fields;
				if( Line.StartsWith( TEXT( "Name" ) ) || Line.ParseIntoArray( Fields, TEXT( "," ), false ) < 3 )
				{
					continue;
				}
				bool WasSeen = false;
				mSeenNames.Add( Fields[ 0 ], &WasSeen );
				if( !WasSeen )
				{
					mSamples.FindOrAdd( Fields[ 0 ] ).Add( FCString::Atof( *Fields[ 2 ] ) );
				}
			}
		}

		/** Forgets which resources the current dump has listed. */
		void BeginDump()
		{
			const FScopeLock Guard( &mLock );
			mSeenNames.Empty();
		}

		/** Returns false if the file is missing or incomplete. */
		bool WriteTo( const FString& path ) const
		{
			const std::unique_ptr<FArchive> File{ IFileManager::Get().CreateFileWriter( *path, FILEWRITE_AllowRead ) };
			if( File )
			{
				for( const TPair<FString, TArray<float>>& Resource : mSamples )
				{
					FString Row = Resource.Key;
					for( const float Size : Resource.Value )
					{
						Row += TEXT( "," ) + FString::SanitizeFloat( Size, 3 );
					}
					Row += TEXT( "\n" );
					for( const TCHAR Character : Row )
					{
						ANSICHAR Byte = Character < 128 ? ANSICHAR( Character ) : '?';
						File->Serialize( &Byte, 1 );
					}
				}
			}
			return File && File->Close();
		}

	private:
		/** The log may hand over lines of other threads. */
		FCriticalSection mLock;
		TSet<FString> mSeenNames;
		TMap<FString, TArray<float>> mSamples;
	};

	/** The capture of the process. Game thread only. */
	struct FRHIResourceCapture
	{
		/** The number of dumps that have been followed by another one. */
		int32 Depth = 0;
		/** Null while nothing is captured. */
		std::unique_ptr<FRHIDebugMessageGatherer> Gatherer;
		FTimerHandle NextDump;
		TWeakObjectPtr<UWorld> World;
	};
	FRHIResourceCapture Capture;

	void DumpRHIResources( UWorld* world );

	void DumpRHIResourcesOfNextFrame( UWorld* world )
	{
		if( Capture.Gatherer )
		{
			Capture.Gatherer->BeginDump();
		}
		DumpRHIResources( world );
	}

	void DumpRHIResources( UWorld* world )
	{
		UE_LOG( LogTemp, Warning, TEXT( "Depth: %d" ), Capture.Depth );
		GEngine->Exec( nullptr, TEXT( "rhi.DumpResourceMemory 50 -csv" ), *GLog );
		if( Capture.Gatherer )
		{
			++Capture.Depth;
			Capture.World = world;
			Capture.NextDump = world->GetTimerManager().SetTimerForNextTick(
				FTimerDelegate::CreateWeakLambda( world, [ world ] { DumpRHIResourcesOfNextFrame( world ); } ) );
		}
	}

	void StopRHIResourceCapture( UWorld* world )
	{
		UE_LOG( LogTemp, Warning, TEXT( "Capture depth is %d" ), Capture.Depth );
		if( Capture.Gatherer )
		{
			GLog->RemoveOutputDevice( Capture.Gatherer.get() );
			const FString Path = FString::Printf( TEXT( "%sQVT_rhiDumpResourceMemory-%s.csv" ), *FPaths::ProfilingDir(), *FDateTime::Now().ToString() );
			if( Capture.Gatherer->WriteTo( Path ) )
			{
				UE_LOG( LogTemp, Warning, TEXT( "Wrote CSV File to %s." ), *Path );
			}
			else
			{
				UE_LOG( LogTemp, Error, TEXT( "Could not write the CSV file %s." ), *Path );
			}
		}
		Capture.Gatherer = nullptr;
	}

	void StartRHIResourceCapture( UWorld* world )
	{
		if( Capture.Gatherer )
		{
			StopRHIResourceCapture( world );
		}
		// The timer of a former capture would list everything a second time in each frame.
		if( UWorld* const Former = Capture.World.Get() )
		{
			Former->GetTimerManager().ClearTimer( Capture.NextDump );
		}
		Capture.Depth = 0;
		if( world )
		{
			Capture.Gatherer = std::make_unique<FRHIDebugMessageGatherer>();
			GLog->AddOutputDevice( Capture.Gatherer.get() );
			DumpRHIResources( world );
		}
	}

	FAutoConsoleCommandWithWorld StartRHIResourceCaptureCommand( TEXT( "QVT.rhi.DumpResourceMemory.Start" ), TEXT( "Dump RHI resource memory over time" ),
		FConsoleCommandWithWorldDelegate::CreateStatic( &StartRHIResourceCapture ) );

	FAutoConsoleCommandWithWorld StopRHIResourceCaptureCommand(
		TEXT( "QVT.rhi.DumpResourceMemory.Stop" ), TEXT( "Disabled RHI Capture" ), FConsoleCommandWithWorldDelegate::CreateStatic( &StopRHIResourceCapture ) );
}
