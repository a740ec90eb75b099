/*
 * A deposit that players mine until it is empty. The server picks an entry of the deposit table at
 * BeginPlay, either for a preset resource or at random, and draws the amounts from it. Only the
 * index of the entry replicates, not the entry itself, so each machine reads the resource from its
 * own table and sets up the mesh from it. The table therefore has to be loaded before BeginPlay
 * and hold the same entries in the same order everywhere.
 */
#include "Resources/KRResourceDeposit.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/BoxComponent.h"
#include "Components/StaticMeshComponent.h"
#include "KRLogCategories.h"
#include "Materials/MaterialInstance.h"
#include "Net/UnrealNetwork.h"
#include "Rendering/KROutlineComponent.h"
#include "World/KRRadioactivitySubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceDeposit )

static constexpr int32 DepositEmitterID = 1337;

AKRResourceDeposit::AKRResourceDeposit()
{
	mDepositMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "DepositMesh" ) );
	SetRootComponent( mDepositMeshComponent );
	mCanPlaceResourceExtractor = false;
	mCanPlacePortableMiner = false;
	mExtractMultiplier = 2;
	// A deposit that is loaded empty never runs SetupResourceInfo, and must be finite all the same.
	mAmount = EResourceAmount::RA_Poor;
}

void AKRResourceDeposit::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRResourceDeposit, mResourceDepositTableIndex );
	DOREPLIFETIME( AKRResourceDeposit, mIsEmptied );
	DOREPLIFETIME( AKRResourceDeposit, mMineAmount );
}

void AKRResourceDeposit::PostLoad()
{
	Super::PostLoad();
	// A box component that comes with the loaded actor is removed. If it is the root, or there is
	// none, the deposit mesh takes over first, so that the actor is not left without a root.
	if( IsValid( mBoxComponent ) )
	{
		if( !GetRootComponent() || GetRootComponent() == mBoxComponent )
		{
			SetRootComponent( mDepositMeshComponent );
		}
		mBoxComponent->DestroyComponent();
		mBoxComponent = nullptr;
	}
}

void AKRResourceDeposit::PostInitializeComponents()
{
	Super::PostInitializeComponents();
	// This comes before BeginPlay and before the index can replicate, on every machine.
	GetMutableDefault<UKRResourceSettings>()->LoadDepositResources();
}

void AKRResourceDeposit::BeginPlay()
{
	Super::BeginPlay();
	// A deposit that is already empty gets no resource, no mesh and no radioactivity.
	if( mIsEmptied )
	{
		return;
	}
	// Only the server chooses, and only while the index is not valid. A valid index is kept, so
	// its deposit is not rolled a second time.
	if( HasAuthority() && !GetDefault<UKRResourceSettings>()->mResourceDepositTable.IsValidIndex( mResourceDepositTableIndex ) )
	{
		if( mOverrideResourceClass )
		{
			TrySetDesiredResourceType();
		}
		else
		{
			RollResourceType();
		}
	}
	// Runs on clients as well and must come before InitRadioactivity, because the radioactivity
	// depends on the resource in the package.
	ApplyChosenEntry();
	InitRadioactivity();
}

// The choice of the resource

void AKRResourceDeposit::TrySetDesiredResourceType()
{
	// The call also sets the table index, which is tested next. INDEX_NONE means that the table
	// has no entry for the wanted class, and the deposit then falls back to a random one.
	mResourceDepositPackage = UKRResourceSettings::GetResourceDepositDataFromClass( mOverrideResourceClass, mResourceDepositTableIndex, this );
	if( mResourceDepositTableIndex == INDEX_NONE )
	{
		RollResourceType();
		return;
	}
	DrawAmounts();
}

void AKRResourceDeposit::RollResourceType()
{
	// Sets the index along with the package. If no entry suits, the index stays invalid and
	// ApplyChosenEntry later does nothing, so the deposit gets no mesh.
	mResourceDepositPackage = UKRResourceSettings::GetRandomResourceDepositData( mResourceDepositTableIndex, mCanBeRadioactive );
	UE_CLOG( mResourceDepositTableIndex == INDEX_NONE, LogGame, Warning, TEXT( "The deposit table has no entry that suits %s." ), *GetName() );
	DrawAmounts();
}

void AKRResourceDeposit::DrawAmounts()
{
	ForceNetUpdate();
	// The total is drawn once, between the entry's minimum and maximum, while the amount per
	// mining step is taken from the entry as it is.
	mResourcesLeft = DrawCount( FInt32Interval( mResourceDepositPackage.MinAmount, mResourceDepositPackage.MaxAmount ) );
	mMineAmount = mResourceDepositPackage.MiningAmount;
}

void AKRResourceDeposit::ApplyChosenEntry()
{
	const TArray<FResourceDepositPackage>& Table = GetDefault<UKRResourceSettings>()->mResourceDepositTable;
	// The index can be invalid, on a client that has not received it or after a failed roll. The
	// package is then left alone.
	if( Table.IsValidIndex( mResourceDepositTableIndex ) )
	{
		mResourceDepositPackage = Table[ mResourceDepositTableIndex ];
		SetupResourceInfo();
	}
}

// Get starts no load, so the result is null unless the class is already available.
TSubclassOf<UKRResourceDescriptor> AKRResourceDeposit::ResolveChosenResource() const { return mResourceDepositPackage.ResourceClass.Get(); }

void AKRResourceDeposit::SetupResourceInfo()
{
	// The visuals are set up once. The flag is set only after SetupMesh has run, so an attempt
	// that ended without a resource can be repeated.
	if( mHasInitializedVisuals )
	{
		return;
	}
	const TSubclassOf<UKRResourceDescriptor> Resource = ResolveChosenResource();
	if( !Resource )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::SetupResourceInfo, No class set." ), *GetName() );
		return;
	}

	// Must be set before SetupMesh, which reads the mesh and material from it.
	mResourceClass = Resource;
	if( mDepositMeshComponent )
	{
		SetupMesh();
		mHasInitializedVisuals = true;
	}
	mPurity = EResourcePurity::RP_Pure;
	mAmount = EResourceAmount::RA_Poor;
}

void AKRResourceDeposit::SetupMesh()
{
	if( UStaticMesh* const Mesh = UKRResourceDescriptor::GetDepositMesh( mResourceClass ) )
	{
		// A static component refuses a new mesh while the game runs.
		if( mDepositMeshComponent->Mobility == EComponentMobility::Static )
		{
			mDepositMeshComponent->UnregisterComponent();
			mDepositMeshComponent->SetMobility( EComponentMobility::Movable );
		}
		mDepositMeshComponent->SetStaticMesh( Mesh );
	}
	if( UMaterialInstance* const Material = UKRResourceDescriptor::GetDepositMaterial( mResourceClass ) )
	{
		// Comes after the mesh, as the override applies to the mesh's first material slot. Without
		// a deposit material the mesh keeps its own.
		mDepositMeshComponent->SetMaterial( 0, Material );
	}
	mDepositMeshComponent->SetMobility( EComponentMobility::Static );
	// The component was unregistered only if it was static and a mesh was found. In the other
	// cases it is still registered, and registering it again would be an error.
	if( !mDepositMeshComponent->IsRegistered() )
	{
		mDepositMeshComponent->RegisterComponent();
	}
}

// Mining

void AKRResourceDeposit::StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// A missing character or outline component is skipped, in StopIsLookedAt_Implementation too.
	if( UKROutlineComponent* const Outline = byCharacter ? byCharacter->GetOutline() : nullptr )
	{
		Outline->ShowOutline( this, EOutlineColor::OC_USABLE, true, false );
	}
}

void AKRResourceDeposit::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	Super::StopIsLookedAt_Implementation( byCharacter, state );
	if( UKROutlineComponent* const Outline = byCharacter ? byCharacter->GetOutline() : nullptr )
	{
		Outline->HideOutline( this );
	}
}

void AKRResourceDeposit::ExtractResourceAndGiveToPlayer( AKRCharacterPlayer* player, int32 amount )
{
	Super::ExtractResourceAndGiveToPlayer( player, amount );
	// Checked after the base class has done the extraction. The test of mIsEmptied makes the
	// depletion happen once, even if another extraction follows.
	if( HasAuthority() && mResourcesLeft <= 0 && !mIsEmptied )
	{
		// Asks for a prompt net update, so that clients do not wait for the next regular one to
		// learn that the deposit is empty.
		ForceNetUpdate();
		mIsEmptied = true;
		PlayDepletedEffect( mResourceClass );
	}
}

void AKRResourceDeposit::UpdateRadioactivity()
{
	const TSubclassOf<UKRResourceDescriptor> Resource = ResolveChosenResource();
	AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get( GetWorld() );
	if( Radioactivity && IsRadioactive( Resource ) )
	{
		// The amount left can be zero or below, and is clamped so that the emitter is never given
		// a negative amount. A resource that is not radioactive gets no emitter.
		Radioactivity->SetEmitter( this, GetRootComponent(), FVector::ZeroVector, Resource, FMath::Max( mResourcesLeft, 0 ), DepositEmitterID );
	}
}
