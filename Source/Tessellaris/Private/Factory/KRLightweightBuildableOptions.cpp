/*
 * Turns the console settings for lightweights into one plain options value. Some settings are
 * bound to static variables that the console overwrites directly, the others are console variable
 * objects that are asked for their game thread value. FLightweightBuildableOptions::Read copies
 * both kinds afresh at each call, so a change at the console takes effect with the next call,
 * while a caller that keeps the result for one pass works with the same numbers throughout. Read
 * also settles how settings combine, such as lifting the limits on temporaries while the pool is
 * in use.
 */
#include "Factory/KRLightweightBuildableOptions.h"

#include "HAL/IConsoleManager.h"

// Switching this off makes the subsystem's Tick return before it recolors, converts or culls.
// AddFromBuildable and RemoveByInstanceIndex do not look at it.
static bool GAllowLightweightManagement = true;
static FAutoConsoleVariableRef CVarAllowLightweightManagement( TEXT( "KR.AllowLightweightManagement" ), GAllowLightweightManagement,
	TEXT( "If true the lightweight management subsystem will be invoked for eligiable buildables. False and it will just treat them as buildables" ),
	ECVF_Scalability );

static TAutoConsoleVariable<float> CVarLightweightDefaultInstanceConverterRadius( TEXT( "KR.Lightweight.DefaultInstanceConverterRadius" ), 800.f,
	TEXT( "The radius given to each instance converter created by the subsytem for its overlap checks \n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

// Compared with the number of bundles that have an unanswered chunk. With 3, a fourth bundle waits
// until the client has acknowledged one of them, and with 0 no chunk is sent.
static TAutoConsoleVariable<int32> CVarLightweightMaxNumReliableSends( TEXT( "KR.Lightweight.MaxNumReliableSends" ), 3,
	TEXT(
		"The maximum number of reliable packets we sent to client from the ligghtweight subsystem (more = faster join but more risk for reliable overflow) \n" ),
	ECVF_RenderThreadSafe | ECVF_Scalability );

static TAutoConsoleVariable<int32> CVarLightweightMaxNumConstructDataPerSend( TEXT( "KR.Lightweight.MaxNumConstructDataPerSend" ), 256,
	TEXT( "The maximum number of construct data items we sent to client in a single RPC \n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

static int32 GLightweightForceDisallowRefreshTemporaries = 0;
static FAutoConsoleVariableRef CVarLightweightForceDisallowRefreshTemporaries( TEXT( "KR.Lightweight.ForceDisallowRefreshTemporaries" ),
	GLightweightForceDisallowRefreshTemporaries,
	TEXT( "If true temporary buildables won't be saved from culling even if inside an instigator radius. Used for debugging. \n" ),
	ECVF_RenderThreadSafe | ECVF_Scalability );

static int32 GLightweightMaxNumTemporarySpawnsPerFrame = 16;
static FAutoConsoleVariableRef CVarLightweightMaxNumTemporarySpawnsPerFrame( TEXT( "KR.Lightweight.MaxNumTemporarySpawnsPerFrame" ),
	GLightweightMaxNumTemporarySpawnsPerFrame, TEXT( "The maximum number of new temporary buildables to spawn per frame \n" ) );

static int32 GLightweightMaxNumTemporaryDeletionsPerFrame = 4;
static FAutoConsoleVariableRef CVarLightweightMaxNumTemporaryDeletionsPerFrame( TEXT( "KR.Lightweight.MaxNumTemporaryDeletionsPerFrame" ),
	GLightweightMaxNumTemporaryDeletionsPerFrame, TEXT( "The maximum number of new temporary buildables to destroy per frame \n" ) );

static float GLightweightTimeBetweenCullTemporaries = 1.f;
static FAutoConsoleVariableRef CVarLightweightTimeBetweenCullTemporaries( TEXT( "KR.Lightweight.TimeBetweenCullTemporaries" ),
	GLightweightTimeBetweenCullTemporaries, TEXT( "Every X amount of time attempt to remove stale temporaries " ) );

// Read when a class gets its entry in the pool, so a later change does not affect classes that
// already have one.
static int32 GLightweightPreallocatePoolSize = 20;
static FAutoConsoleVariableRef CVarLightweightPreallocatePoolSize( TEXT( "KR.Lightweight.PreallocatePoolSize" ), GLightweightPreallocatePoolSize,
	TEXT( "The number of each buildable class to spawn on game start to anticipate need " ), ECVF_Scalability );

static TAutoConsoleVariable<bool> CVarLightweightForceDisableTemporaries( TEXT( "KR.Lightweight.ForceDisableTemporaries" ), false,
	TEXT(
		"True if lightweight temporaries creation should be disabled. This will break code that depends on them, such as hologram snapping and dismantle mode, but allows testing lightweights without temporaries affecting their behavior." ) );

static int32 GLightweightGrowPoolSize = 10;
static FAutoConsoleVariableRef CVarLightweightGrowPoolSize( TEXT( "KR.Lightweight.GrowPoolSize" ), GLightweightGrowPoolSize,
	TEXT( "When a buildable is unavailable from the pool we will grow the pool and spawn this number of new buildables for use" ), ECVF_Scalability );

static bool GLightweightUseBuildablePool = true;
static FAutoConsoleVariableRef CVarLightweightUseBuildablePool( TEXT( "KR.Lightweight.UseBuildablePool" ), GLightweightUseBuildablePool,
	TEXT( "Lightweight temporaries will be pooled and reused rather than spawned and deleted" ), ECVF_Scalability );

FLightweightBuildableOptions FLightweightBuildableOptions::Read()
{
	FLightweightBuildableOptions Options;
	Options.AllowManagement = GAllowLightweightManagement;
	Options.DefaultConverterRadius = CVarLightweightDefaultInstanceConverterRadius.GetValueOnGameThread();

	Options.ForceDisableTemporaries = CVarLightweightForceDisableTemporaries.GetValueOnGameThread();
	Options.ForceDisallowRefreshTemporaries = GLightweightForceDisallowRefreshTemporaries != 0;
	Options.UsePool = GLightweightUseBuildablePool;
	Options.PreallocatePoolSize = GLightweightPreallocatePoolSize;
	Options.GrowPoolSize = GLightweightGrowPoolSize;

	// Taking an actor from the pool replaces a spawn and returning it replaces a deletion, so the
	// limits per frame are lifted. With the defaults and no pool they are 16 spawns and 4
	// deletions.
	Options.MaxSpawnsPerSearch = Options.UsePool ? MAX_int32 : GLightweightMaxNumTemporarySpawnsPerFrame;
	Options.MaxDeletionsPerCull = Options.UsePool ? MAX_int32 : GLightweightMaxNumTemporaryDeletionsPerFrame;
	// The subsystem culls once the time since the last cull is at least this value, so 0 makes
	// each of its ticks a cull frame.
	Options.SecondsBetweenCulls = Options.UsePool ? 0.f : GLightweightTimeBetweenCullTemporaries;

	Options.MaxChunksInFlight = CVarLightweightMaxNumReliableSends.GetValueOnGameThread();
	// A setting of 0 or -5 becomes 1, because a chunk without items would bring a bundle no nearer
	// to its end.
	Options.MaxLightweightsPerChunk = FMath::Max( CVarLightweightMaxNumConstructDataPerSend.GetValueOnGameThread(), 1 );
	return Options;
}
