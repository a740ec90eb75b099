/*
 * Registers console variables as file-scope statics: their constructors enter them in the console
 * manager when the module loads, and no code here touches them afterwards. What links a variable
 * to its readers, to config files and to the console is the name string, so a renamed entry is no
 * longer found under its old name. The type matters too: a typed lookup for an int32 variable
 * yields null for a float one. Numbers in the help texts describe and do not limit, as
 * registration clamps nothing. The flags decide who may change a value and which source wins.
 */
#include "HAL/IConsoleManager.h"

// Variables that no code of the module reads, or that it finds by name. They can be set, listed and configured like all others. Every other
// variable is registered by its reader, and only there.

// --- Game framework ---

static TAutoConsoleVariable<int32> CVarPoolShowDebug( TEXT( "pool.ShowDebug" ), 0, TEXT( "0 off, 1 on" ), ECVF_Cheat );

// ECVF_Cheat hides a variable in release builds and keeps the user from changing it there. In
// development builds it behaves like the others.
static TAutoConsoleVariable<int32> CVarPoolDebugSimple( TEXT( "pool.Debug.Simple" ), 0, TEXT( "0 off, 1 on" ), ECVF_Cheat );

// The variable is an int32, so a fraction typed in the console is cut off: 2500.7 is stored as
// 2500.
static TAutoConsoleVariable<int32> CVarPoolerDebugDistance( TEXT( "Pooler.Debug.Distance" ), 10000, TEXT( "" ), ECVF_Cheat );

// ECVF_ScalabilityGroup marks a quality level that stands for a group of settings, not a single
// setting. The default of 3 is High on a scale that runs from 0 to 4.
static TAutoConsoleVariable<int32> CVarPoolLightQuality( TEXT( "sg.PoolLightQuality" ), 3,
	TEXT(
		"Scalability quality state (internally used by scalability system, ini load/save or using SCALABILITY console command)\n 0:low, 1:med, 2:Reasonble, 3:High, 4:Ultra, default: 3" ),
	ECVF_ScalabilityGroup );

// ECVF_SetByScalability is a priority: the default counts as if a scalability level had set it. A
// later value of the same or a higher priority replaces it, such as one from a device profile or
// the console, and a scalability level cannot undo those. ECVF_Scalability says that quality
// levels may set the variable.
static TAutoConsoleVariable<int32> CVarPoolLightLightshaftCount(
	TEXT( "pool.light.lightshaft.count" ), 100, TEXT( "QVT: number of light shaft instances allowed" ), ECVF_Scalability | ECVF_SetByScalability );

static TAutoConsoleVariable<float> CVarPoolLightLightshaftRelevancy(
	TEXT( "pool.light.lightshaft.relevancy" ), 10.f, TEXT( "" ), ECVF_Scalability | ECVF_SetByScalability );

static TAutoConsoleVariable<int32> CVarPoolFogplanesCount(
	TEXT( "pool.fogplanes.count" ), 100, TEXT( "QVT: Number of active fog planes allowed" ), ECVF_Scalability | ECVF_SetByScalability );

static TAutoConsoleVariable<int32> CVarPoolLightCount(
	TEXT( "pool.light.count" ), 50, TEXT( "QVT: number of lights in the pool system" ), ECVF_Scalability | ECVF_SetByScalability );

static TAutoConsoleVariable<float> CVarPoolLightRelevancyMultiplier( TEXT( "pool.light.relevancyMultiplier" ), 2.f,
	TEXT( "QVT: Relevancy mulitpler, the higher the longer lights will appear." ), ECVF_Scalability | ECVF_SetByScalability );

// The default of 2 is the highest step named here. A 3 would be stored as it is, so a reader has
// to cope with it.
static TAutoConsoleVariable<int32> CVarPoolLightShadowquality( TEXT( "pool.light.shadowquality" ), 2,
	TEXT( "QVT: 0: No Shadows\n 1 : Distance field shadows\n 2 Cacsaded shadows " ), ECVF_Scalability | ECVF_SetByScalability );

// --- Buildables and lightweight buildables ---

static TAutoConsoleVariable<int32> CVarLightweightDebugDrawInstanceInstigators(
	TEXT( "KR.Lightweight.DebugDrawInstanceInstigators" ), 0, TEXT( "Visualize instance instigators \n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

// ECVF_RenderThreadSafe makes the console manager hand changes on to a second copy for the render
// thread. That thread sees a new value in step with its own commands, so slightly later than the
// game thread does.
static TAutoConsoleVariable<int32> CVarLightweightDebugDrawInstanceTemporaries( TEXT( "KR.Lightweight.DebugDrawInstanceTemporaries" ), 0,
	TEXT( "Visualize instances that have been converted to temporaries \n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

// --- Equipment and the build gun ---

static TAutoConsoleVariable<int32> CVarKRDamageTypeShowRange(
	TEXT( "KRDamageType.ShowRange" ), 0, TEXT( "Enable / Disable KRDamageType range debug information\n" ), ECVF_Scalability );

// --- Creatures ---

static TAutoConsoleVariable<int32> CVarKRActionDebug( TEXT( "KRAction.Debug" ), 0, TEXT( "Enable / Disable KRAction debug information\n" ), ECVF_Scalability );

// ECVF_Scalability sets no priority by itself. The default therefore stays at the lowest one, and
// a config file or the console can replace it.
static TAutoConsoleVariable<int32> CVarKRCreatureDebug(
	TEXT( "KRCreature.Debug" ), 0, TEXT( "Enable / Disable KRCreature debug information\n" ), ECVF_Scalability );

static TAutoConsoleVariable<int32> CVarKRCreatureDisable( TEXT( "KRCreature.Disable" ), 0, TEXT( "Has no effect\n" ), ECVF_Scalability );

// The values 1 and 2 choose different views, so a reader has to compare the value and not just
// test it for non-zero.
static TAutoConsoleVariable<int32> CVarKRCreatureVisionDebug( TEXT( "KRCreature.Vision.Debug" ), 0,
	TEXT( "Show KRCreature vision debug information. 0 to disable, 1 for visibility, 2 for aggro. \n" ), ECVF_Scalability );

static TAutoConsoleVariable<int32> CVarKRCreatureSpawnerDebug(
	TEXT( "KRCreatureSpawner.Debug" ), 0, TEXT( "Enable / Disable KRCreatureSpawner debug information\n" ), ECVF_Scalability );

static TAutoConsoleVariable<int32> CVarKRNoiseDebug( TEXT( "KRNoise.Debug" ), 0, TEXT( "Enable / Disable KRNoise debug information\n" ), ECVF_Scalability );

// --- World objects ---

static TAutoConsoleVariable<int32> CVarQaAutoDestroyGasPillars(
	TEXT( "qvt.qa.AutoDestroyGasPillars" ), 0, TEXT( "Auto destroy pillars on load after 10sec" ), ECVF_Cheat );

// --- Atmosphere ---

static TAutoConsoleVariable<int32> CVarCloudQuality( TEXT( "sg.CloudQuality" ), 3,
	TEXT(
		"QVT Scalability quality state (internally used by scalability system, ini load/save or using SCALABILITY console command)\n 0:low, 1:med, 2:Reasonble, 3:High, 4:Ultra, default: 3" ),
	ECVF_ScalabilityGroup );

// --- Significance ---

static TAutoConsoleVariable<int32> CVarSignificanceForceInfiniteRange(
	TEXT( "QVT.Significance.ForceInfiniteRange" ), 0, TEXT( "QVT:0 Disabled, 1 Enabled" ), ECVF_Cheat );

// The sense is reversed: 1 turns something off here, while 1 turns something on in
// QVT.Significance.ForceInfiniteRange.
static TAutoConsoleVariable<int32> CVarDisableSignificance( TEXT( "t.DisableSignificance" ), 0, TEXT( "QVT: 0 enable, 1 disabled" ), ECVF_Cheat );

// --- User interface ---

static TAutoConsoleVariable<float> CVarRadialMenuClearSelectionDuration(
	TEXT( "RadialMenu.ClearSelectionDuration" ), 0.5f, TEXT( "The time in seconds between a release of the stick and the deselection of the current item" ) );

static TAutoConsoleVariable<float> CVarRadialMenuLookInputActivationDelay( TEXT( "RadialMenu.LookInputActivationDelay" ), 0.35f,
	TEXT( "The time in seconds between closing the radial menus (HandheldSelectionRadial & HotbarRadial) and re-activation of the look input" ) );

static TAutoConsoleVariable<float> CVarRadialMenuDeadZone(
	TEXT( "RadialMenu.DeadZone" ), 0.6f, TEXT( "The threshold above which the right stick movement triggers the Radial Menu selection" ) );

// This threshold is lower than the 0.6 of RadialMenu.DeadZone: a deflection of 0.5 passes this one
// and not that one.
static TAutoConsoleVariable<float> CVarOverclockingDeadZone(
	TEXT( "Overclocking.DeadZone" ), 0.3f, TEXT( "The threshold above which the right stick movement triggers the overclocking in production widgets." ) );

static TAutoConsoleVariable<float> CVarTreeNavigationClosenessFactor( TEXT( "UI.TreeNavigationClosenessFactor" ), 1.5f,
	TEXT(
		"A value that determines which tree node gets focus on D-Pad navigation in the research trees. Larger values give closeness more influence over direction angle. Should be larger than 1. Good range: 1.3 - 1.7" ) );
