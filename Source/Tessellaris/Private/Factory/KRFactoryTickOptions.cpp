/*
 * Gathers the console variables of the factory tick into one plain struct. Read takes a copy on
 * the game thread, so code that uses the struct keeps to the same values even if a variable
 * changes meanwhile, and worker threads need not touch the variables. It also makes the raw
 * numbers usable: nonzero switches become true, and the group count is brought into range.
 */
#include "KRFactoryTickOptions.h"

#include "HAL/IConsoleManager.h"
#include "Math/UnrealMath.h"

static TAutoConsoleVariable<int32> CVarUseParallelTick(
	TEXT( "t.UseParallelTick" ), 1, TEXT( "Enable / Disable All Tick Parallelization\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

// Setting either this or t.UseParallelTick to 0 is enough to force a single thread.
static TAutoConsoleVariable<int32> CVarUseParallelBuildableTick(
	TEXT( "t.UseParallelBuildableTick" ), 1, TEXT( "Enable / Disable Factory Buildable Tick Parallelization\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

static TAutoConsoleVariable<int32> CVarUseGroupedParallelConveyorsTick( TEXT( "t.UseGroupedParallelConveyorsTick" ), 1,
	TEXT( "Enable / Disable Grouping of conveyors to create longer threads\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

static TAutoConsoleVariable<int32> CVarParallelTickGroupSize( TEXT( "t.ParallelTickGroupSize" ), 100,
	TEXT( "Specify the quantity of groups to use when parallelizing ticks\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

// This affects the choice of a list only while conveyors are grouped; otherwise runs are dealt out
// in turn.
static TAutoConsoleVariable<int32> CVarUseParallelConveyorLoadBalancing( TEXT( "t.UseParallelConveyorLoadBalancing" ), 1,
	TEXT( "Enable / Disable load balancing across conveyor groups\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

// Unlike the variables above, this one has the cheat flag. It has no effect while a single thread
// is forced.
static TAutoConsoleVariable<int32> CVarFactoryTickUnbalanced(
	TEXT( "t.FactoryTickUnbalanced" ), 1, TEXT( "QVT: Run factory parallel for loop in unbalanced mode \n0 = false, 1 = true" ), ECVF_Cheat );

// The following four can be set and configured, but have no effect.

static TAutoConsoleVariable<int32> CVarUseParallelAttachmentTick(
	TEXT( "t.UseParallelAttachmentTick" ), 1, TEXT( "Enable / Disable Conveyor Attachment Tick Parallelization\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

static TAutoConsoleVariable<int32> CVarUseParallelConveyorTick(
	TEXT( "t.UseParallelConveyorTick" ), 1, TEXT( "Enable / Disable Conveyor Tick Parallelization\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

static TAutoConsoleVariable<int32> CVarUseGroupedParallelFactoryBuildingsTick( TEXT( "t.UseGroupedParallelFactoryBuildingsTick" ), 1,
	TEXT( "Enable / Disable Grouping of factory buildings to create longer threads\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

static TAutoConsoleVariable<int32> CVarUseGroupedParallelAttachmentsTick( TEXT( "t.UseGroupedParallelAttachmentsTick" ), 1,
	TEXT( "Enable / Disable Grouping of attachments to create longer threads\n" ), ECVF_RenderThreadSafe | ECVF_Scalability );

FFactoryTickOptions FFactoryTickOptions::Read()
{
	FFactoryTickOptions Options;
	if( CVarUseParallelTick.GetValueOnGameThread() == 0 || CVarUseParallelBuildableTick.GetValueOnGameThread() == 0 )
	{
		Options.ParallelFlags = EParallelForFlags::ForceSingleThread;
	}
	else if( CVarFactoryTickUnbalanced.GetValueOnGameThread() != 0 )
	{
		// Unbalanced makes ParallelFor hand out work in small pieces, which suits tasks that
		// differ much in length.
		Options.ParallelFlags = EParallelForFlags::Unbalanced;
	}
	constexpr int32 MaxNumGroups = 10000; // Each group takes memory, also an empty one.
	// A setting of 0 counts as 1. With no groups, FConveyorWorkerLists would have no list to
	// choose, and its modulo would divide by zero.
	Options.NumGroups = FMath::Clamp( CVarParallelTickGroupSize.GetValueOnGameThread(), 1, MaxNumGroups );
	Options.GroupsConveyors = CVarUseGroupedParallelConveyorsTick.GetValueOnGameThread() != 0;
	Options.BalancesConveyorLoad = CVarUseParallelConveyorLoadBalancing.GetValueOnGameThread() != 0;
	return Options;
}
