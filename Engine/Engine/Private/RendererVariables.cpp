#include "CoreGlobals.h"
#include "HAL/IConsoleManager.h"

// The renderer's console variables that the game reads. Nothing is rendered here, so they only keep their values.

static TAutoConsoleVariable<int32> CVarDistanceFieldShadowing(
	TEXT("r.DistanceFieldShadowing"), 1, TEXT("Whether shadows may be computed from distance fields."));

static TAutoConsoleVariable<int32> CVarAllowDiffuseIndirect(
	TEXT("r.Lumen.DiffuseIndirect.Allow"), 1, TEXT("Whether diffuse indirect lighting may be computed while the game runs."));

static TAutoConsoleVariable<int32> CVarMotionBlurQuality(TEXT("r.MotionBlurQuality"), 4, TEXT("0 off to 4 best."), ECVF_Scalability | ECVF_RenderThreadSafe);

static TAutoConsoleVariable<int32> CVarVolumetricCloud(TEXT("r.VolumetricCloud"), 1, TEXT("Whether volumetric clouds are rendered."), ECVF_RenderThreadSafe);

static TAutoConsoleVariable<float> CVarVolumetricCloudSamples(
	TEXT("r.VolumetricCloud.SampleMinCount"), 2.f, TEXT("The fewest samples of a ray through clouds."), ECVF_Scalability | ECVF_RenderThreadSafe);

static TAutoConsoleVariable<int32> CVarDitheredFoliage(
	TEXT("foliage.DitheredLOD"), 1, TEXT("Whether plants fade from one level of detail to the next."), ECVF_Scalability | ECVF_RenderThreadSafe);

// There are no render resources, so the list has only its header.
static FAutoConsoleCommand DumpResourceMemoryCommand(TEXT("rhi.DumpResourceMemory"), TEXT("Lists the largest render resources in the log."),
	FConsoleCommandDelegate::CreateLambda([] { GLog->CategorizedLogf(TEXT("RHIResources"), ELogVerbosity::Log, TEXT("Name,Type,Size")); }));
