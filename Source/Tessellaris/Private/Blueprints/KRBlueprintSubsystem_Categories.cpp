// The descriptors, and the categories that the menu lists them in.

#include "Blueprints/KRBlueprintCategory.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintRemoteCallObject.h"
#include "Blueprints/KRBlueprintSubsystem.h"

// --- Descriptors ---

void AKRBlueprintSubsystem::GetBlueprintDescriptors( TArray<UKRBlueprintDescriptor*>& out_descriptors, UObject* worldContext )
{
	// Without a subsystem for this context, the output array keeps whatever the caller had in it.
	if( const AKRBlueprintSubsystem* const Blueprints = Get( worldContext ) )
	{
		out_descriptors = Blueprints->mAllBlueprintDescriptors;
	}
}

UKRBlueprintDescriptor* AKRBlueprintSubsystem::GetBlueprintDescriptorByName( const FText& name ) const { return FindBlueprintDescriptor( name.ToString() ); }

// Searches the list from the front and returns the first descriptor that answers to the name, or
// null if none does. The predicate dereferences each entry, so the list must hold no null.
UKRBlueprintDescriptor* AKRBlueprintSubsystem::FindBlueprintDescriptor( const FString& name ) const
{
	const TObjectPtr<UKRBlueprintDescriptor>* const Found = mAllBlueprintDescriptors.FindByPredicate(
		[ &name ]( const UKRBlueprintDescriptor* descriptor ) { return descriptor->HasName( name ); } );
	return Found ? Found->Get() : nullptr;
}

// Makes the descriptor complete before anyone hears of it: name, record, header and recipe state
// are set first, then it is entered in the full list and in a sub-category, and the broadcast
// comes last. A listener can therefore look it up and find its place in the menu.
UKRBlueprintDescriptor* AKRBlueprintSubsystem::CreateBlueprintDescriptor( const FBlueprintRecord& record, const FBlueprintHeader& header, bool markForRefresh )
{
	UKRBlueprintDescriptor* const Descriptor = NewObject<UKRBlueprintDescriptor>( this );
	FBlueprintRecord NamedRecord = record;
	NamedRecord.BlueprintName = header.BlueprintName; // As the files spell it.
	Descriptor->InitializeData( NamedRecord );
	Descriptor->InitializeHeaderInfo( header );
	Descriptor->SetRecipeRequirementsAreMet( AreRecipeRequirementsMetForBlueprint( header ) );
	mAllBlueprintDescriptors.Add( Descriptor );
	// The caller's record serves as well as the renamed copy here, since placement reads only the
	// category, the sub-category and the priority.
	FindSubcategoryAndAddBlueprintDescriptor( Descriptor, record );
	if( markForRefresh )
	{
		mBlueprintsToRefresh.Add( header.BlueprintName );
	}
	mRecordDataIsDirty = true;
	OnBlueprintDescriptorUpdated.Broadcast( Descriptor );
	return Descriptor;
}

// Listeners are told first. Then one snapshot of the descriptor is both queued as a pending record
// and, with authority, written to the config file, so both hold the same state. A client only
// queues it.
void AKRBlueprintSubsystem::NotifyBlueprintDescriptorUpdated( UKRBlueprintDescriptor* descriptor )
{
	OnBlueprintDescriptorUpdated.Broadcast( descriptor );
	const FBlueprintRecord Record = descriptor->GetDescriptorAsRecord();
	AddPendingBlueprintRecord( Record );
	if( HasAuthority() )
	{
		WriteBlueprintConfigToDisk( Record );
	}
}

// --- Records ---

void AKRBlueprintSubsystem::FindOrAddBlueprintRecordFromHeader( const FBlueprintHeader& header, FBlueprintRecord& out_record ) const
{
	// FString compares without regard to case, so a record whose name is spelled in another case
	// is found too. The header's spelling is then put into the result.
	const FBlueprintRecord* const Record = mBlueprintRecords.FindByPredicate(
		[ &header ]( const FBlueprintRecord& record ) { return record.BlueprintName == header.BlueprintName; } );
	// Nothing is added to mBlueprintRecords. A blueprint without a record gets a default one, in
	// the output only.
	out_record = Record ? *Record : FBlueprintRecord();
	out_record.BlueprintName = header.BlueprintName;
}

void AKRBlueprintSubsystem::GetBlueprintRecordForDescriptor( UKRBlueprintDescriptor* descriptor, FBlueprintRecord& out_record ) const
{
	// A null descriptor matches no record. In that case, as when no record fits, the output stays
	// as the caller passed it.
	const FBlueprintRecord* const Record = mBlueprintRecords.FindByPredicate(
		[ descriptor ]( const FBlueprintRecord& record ) { return descriptor && descriptor->HasName( record.BlueprintName ); } );
	if( Record )
	{
		out_record = *Record;
	}
}

FBlueprintCategoryRecord AKRBlueprintSubsystem::MakeUndefinedCategoryRecord() const
{
	FBlueprintCategoryRecord Record;
	Record.CategoryName = mUndefinedCategoryDefaultName.ToString();
	// The largest float is no valid position for FindByMenuPriority, so a blueprint listed under
	// this priority resolves to no category and ends up in the undefined sub-category by way of
	// the fallback.
	Record.MenuPriority = TNumericLimits<float>::Max();
	Record.IsUndefined = true;

	FBlueprintSubCategoryRecord& SubCategory = Record.SubCategoryRecords.AddDefaulted_GetRef();
	SubCategory.SubCategoryName = Record.CategoryName;
	SubCategory.MenuPriority = Record.MenuPriority;
	// Both levels need the flag, because GetSubCategoryForUndefined accepts a sub-category only if
	// its category is marked as well.
	SubCategory.IsUndefined = 1;
	return Record;
}

// The reference points into mBlueprintCategoryRecords, so it must not be kept across anything that
// adds or removes records there.
FBlueprintCategoryRecord& AKRBlueprintSubsystem::FindOrAddCategoryRecordForCategory( const UKRBlueprintCategory* category )
{
	const FString Name = category->GetCategoryNameFromInstanceAsString();
	FBlueprintCategoryRecord* const Existing = mBlueprintCategoryRecords.FindByPredicate(
		[ &Name ]( const FBlueprintCategoryRecord& record ) { return record.CategoryName == Name; } );
	if( Existing )
	{
		// A record that exists is returned unchanged. Its icon and priority are not brought in
		// line with the category object.
		return *Existing;
	}
	FBlueprintCategoryRecord& Record = mBlueprintCategoryRecords.AddDefaulted_GetRef();
	Record.CategoryName = Name;
	Record.IconID = category->GetIconIdFromInstance();
	Record.MenuPriority = category->GetMenuPriorityFromInstance();
	return Record;
}

// Builds the records anew from the category objects, in their current order. Blueprint names come
// from descriptors alone, so a name that has no descriptor here is lost unless
// AddNamesOfMissingBlueprints puts it back afterwards.
void AKRBlueprintSubsystem::RebuildCategoryRecordsFromDescriptors( TArray<FBlueprintCategoryRecord>& out_records ) const
{
	out_records.Reset();
	for( const UKRBlueprintCategory* const Category : mAllBlueprintCategories )
	{
		// This reference stays valid through the inner loops, because they grow only the arrays
		// inside the record and not out_records itself.
		FBlueprintCategoryRecord& Record = out_records.AddDefaulted_GetRef();
		Record.CategoryName = Category->GetCategoryNameFromInstanceAsString();
		Record.IconID = Category->GetIconIdFromInstance();
		Record.MenuPriority = Category->GetMenuPriorityFromInstance();
		Record.IsUndefined = Category->IsUndefined();
		for( const UKRBlueprintSubCategory* const SubCategory : Category->GetSubCategories() )
		{
			FBlueprintSubCategoryRecord& SubRecord = Record.SubCategoryRecords.AddDefaulted_GetRef();
			SubRecord.SubCategoryName = SubCategory->GetCategoryNameFromInstanceAsString();
			SubRecord.MenuPriority = SubCategory->GetMenuPriorityFromInstance();
			SubRecord.IsUndefined = SubCategory->IsUndefined();
			for( const UKRBlueprintDescriptor* const Descriptor : SubCategory->GetBlueprintDescriptors() )
			{
				SubRecord.BlueprintNames.Add( Descriptor->GetItemNameFromInstanceAsString() );
			}
		}
	}
}

// --- Categories ---

UKRBlueprintCategory* AKRBlueprintSubsystem::CreateBlueprintCategory( const FBlueprintCategoryRecord& record )
{
	UKRBlueprintCategory* const Category = NewObject<UKRBlueprintCategory>( this );
	mAllBlueprintCategories.Add( Category );
	Category->InitializeData( FText::FromString( record.CategoryName ), record.MenuPriority, record.IconID, record.IsUndefined );
	for( const FBlueprintSubCategoryRecord& SubRecord : record.SubCategoryRecords )
	{
		// The sub-category is created and registered first, then attached. Without this call it
		// would be in the flat list but in no category.
		Category->AddSubCategory( CreateBlueprintSubCategory( SubRecord ) );
	}
	return Category;
}

UKRBlueprintCategory* AKRBlueprintSubsystem::CreateBlueprintCategory( FText categoryName, int32 iconID, float menuPriority )
{
	UKRBlueprintCategory* const Category = NewObject<UKRBlueprintCategory>( this );
	// A category made this way is an ordinary one, never the undefined one, and it starts without
	// sub-categories.
	Category->InitializeData( categoryName, menuPriority, iconID, false );
	mAllBlueprintCategories.Add( Category );
	if( HasAuthority() )
	{
		// Called for its side effect, so that the new category has a record. A client skips this
		// because its records come from the server.
		FindOrAddCategoryRecordForCategory( Category );
	}
	return Category;
}

UKRBlueprintSubCategory* AKRBlueprintSubsystem::CreateBlueprintSubCategory( const FBlueprintSubCategoryRecord& record )
{
	UKRBlueprintSubCategory* const SubCategory = NewObject<UKRBlueprintSubCategory>( this );
	SubCategory->InitializeData( FText::FromString( record.SubCategoryName ), record.MenuPriority, record.IsUndefined );
	// This flat list is what RemoveBlueprintDescriptorFromSubCategory walks. Attaching the
	// sub-category to a category is left to the caller.
	mAllBlueprintSubCategories.Add( SubCategory );
	return SubCategory;
}

// Replaces all category objects with new ones whose sub-categories hold no descriptors yet.
// UpdateBlueprintCategoryPlacement can then list the descriptors in them.
void AKRBlueprintSubsystem::CreateBlueprintCategoriesFromRecords()
{
	mAllBlueprintCategories.Reset();
	mAllBlueprintSubCategories.Reset();
	for( const FBlueprintCategoryRecord& Record : mBlueprintCategoryRecords )
	{
		// This overload leaves mBlueprintCategoryRecords alone, which matters because that array
		// is being iterated. The overload that takes a name may add to it.
		CreateBlueprintCategory( Record );
	}
	if( !GetCategoryForUndefined() )
	{
		// A client's records are the server's, and so may only be changed by replication.
		const FBlueprintCategoryRecord Record = MakeUndefinedCategoryRecord();
		CreateBlueprintCategory( Record );
		if( HasAuthority() )
		{
			mBlueprintCategoryRecords.Add( Record );
		}
	}
}

void AKRBlueprintSubsystem::GetAllBlueprintCategories( TArray<UKRBlueprintCategory*>& out_categories ) const { out_categories = mAllBlueprintCategories; }

void AKRBlueprintSubsystem::SetBlueprintCategories( const TArray<UKRBlueprintCategory*>& categories )
{
	// Nulls are dropped because the searches and loops over this list dereference every entry.
	mAllBlueprintCategories = categories.FilterByPredicate( []( const UKRBlueprintCategory* category ) { return category != nullptr; } );
	for( int32 Index = 0; Index < mAllBlueprintCategories.Num(); ++Index )
	{
		// The position becomes the priority, which is how FindByMenuPriority later gets from a
		// record back to an object. For example, A, null, B becomes A with 0 and B with 1.
		mAllBlueprintCategories[ Index ]->SetPriorityOnInstance( static_cast<float>( Index ) );
	}
	if( HasAuthority() )
	{
		// With authority it is enough to mark the records as outdated. A client instead has to
		// send the server a full set, built below.
		mRecordDataIsDirty = true;
		return;
	}
	if( UKRBlueprintRemoteCallObject* const Calls = UKRRemoteCallObject::GetOfFirstPlayer<UKRBlueprintRemoteCallObject>( GetWorld() ) )
	{
		TArray<FBlueprintCategoryRecord> Records;
		RebuildCategoryRecordsFromDescriptors( Records );
		// Must follow the rebuild, which knows only blueprints that have a descriptor on this
		// client. Otherwise the server would receive lists that lack the others.
		AddNamesOfMissingBlueprints( Records );
		Calls->Server_SetCategoryRecordData( Records );
	}
}

// Carries over names from the current records that have no descriptor here. If a sub-category
// recorded B and A, and only A has a descriptor, the rebuilt list holds A and becomes A, B. The
// carried names go to the end, so their former position is not kept.
void AKRBlueprintSubsystem::AddNamesOfMissingBlueprints( TArray<FBlueprintCategoryRecord>& records ) const
{
	for( const FBlueprintCategoryRecord& Category : mBlueprintCategoryRecords )
	{
		FBlueprintCategoryRecord* const NewCategory = records.FindByPredicate(
			[ &Category ]( const FBlueprintCategoryRecord& record ) { return record.CategoryName == Category.CategoryName; } );
		for( const FBlueprintSubCategoryRecord& SubCategory : Category.SubCategoryRecords )
		{
			// Both levels are matched by name. If the category or the sub-category is gone from
			// the new records, its missing names are not carried over.
			FBlueprintSubCategoryRecord* const NewSubCategory = NewCategory
				? NewCategory->SubCategoryRecords.FindByPredicate(
					  [ &SubCategory ]( const FBlueprintSubCategoryRecord& record ) { return record.SubCategoryName == SubCategory.SubCategoryName; } )
				: nullptr;
			for( const FString& Name : SubCategory.BlueprintNames )
			{
				// A name with a descriptor is skipped, since the rebuild has already written it
				// wherever that descriptor is listed now, which may be another sub-category.
				if( NewSubCategory && !FindBlueprintDescriptor( Name ) )
				{
					NewSubCategory->BlueprintNames.Add( Name );
				}
			}
		}
	}
}

UKRBlueprintCategory* AKRBlueprintSubsystem::GetCategoryForUndefined() const
{
	const TObjectPtr<UKRBlueprintCategory>* const Found = mAllBlueprintCategories.FindByPredicate(
		[]( const UKRBlueprintCategory* category ) { return category->IsUndefined(); } );
	return Found ? Found->Get() : nullptr;
}

// Finds the place for blueprints without a category and creates what is lacking: the sub-category
// alone if the undefined category exists, otherwise both. Callers use the result without testing
// it for null.
UKRBlueprintSubCategory* AKRBlueprintSubsystem::GetSubCategoryForUndefined()
{
	// The search runs once before and once after the creation, so what is returned is what the
	// category really lists.
	const auto Find = [ this ]() -> UKRBlueprintSubCategory*
	{
		for( const UKRBlueprintCategory* const Category : mAllBlueprintCategories )
		{
			for( UKRBlueprintSubCategory* const SubCategory : Category->GetSubCategories() )
			{
				if( Category->IsUndefined() && SubCategory->IsUndefined() )
				{
					return SubCategory;
				}
			}
		}
		return nullptr;
	};
	if( UKRBlueprintSubCategory* const SubCategory = Find() )
	{
		return SubCategory;
	}

	if( UKRBlueprintCategory* const Category = GetCategoryForUndefined() )
	{
		// The records come from a player or a save, so the category may lack its sub-category.
		FBlueprintSubCategoryRecord Record;
		Record.SubCategoryName = TEXT( "Undef" );
		Record.MenuPriority = TNumericLimits<float>::Max();
		Record.IsUndefined = 1;
		Category->AddSubCategory( CreateBlueprintSubCategory( Record ) );
	}
	else
	{
		CreateBlueprintCategory( MakeUndefinedCategoryRecord() );
	}
	return Find();
}

// --- Which descriptor is listed where ---

/** Returns the entry at a menu priority. Records come from files and clients, so the priority may be out of range or not even a number. */
template<class T> static T* FindByMenuPriority( const TArray<T*>& list, float menuPriority )
{
	// Rounds to the nearest index. With three entries the accepted range is -0.5 up to but not
	// including 2.5, so 1.4 gives index 1, 1.5 gives 2, and 2.5 gives null. Comparisons with a NaN
	// are false and give null too. An empty list has the upper bound -0.5, so nothing passes.
	const bool IsInRange = menuPriority >= -0.5f && menuPriority < static_cast<float>( list.Num() ) - 0.5f;
	return IsInRange ? list[ FMath::FloorToInt32( menuPriority + 0.5f ) ] : nullptr;
}

// Looks the blueprint up in the category records and turns the result into objects. The record
// leaves with both pointers set or with both null.
void AKRBlueprintSubsystem::AssignCategoryAndSubcategoryToBlueprintRecord( FBlueprintRecord& record ) const
{
	record.Category = nullptr;
	record.SubCategory = nullptr;
	for( const FBlueprintCategoryRecord& Category : mBlueprintCategoryRecords )
	{
		for( const FBlueprintSubCategoryRecord& SubCategory : Category.SubCategoryRecords )
		{
			if( SubCategory.BlueprintNames.Contains( record.BlueprintName ) )
			{
				// The record is matched to its object by priority and not by name, so the
				// priorities must be positions in mAllBlueprintCategories. The copy turns the
				// object pointers into the raw pointers that the template expects.
				UKRBlueprintCategory* const Found = FindByMenuPriority( TArray<UKRBlueprintCategory*>( mAllBlueprintCategories ), Category.MenuPriority );
				record.SubCategory = Found ? FindByMenuPriority( Found->GetSubCategories(), SubCategory.MenuPriority ) : nullptr;
				record.Category = record.SubCategory ? Found : nullptr;
				// The first sub-category that names the blueprint decides, even if its priorities
				// lead to no object.
				return;
			}
		}
	}
}

void AKRBlueprintSubsystem::AssignCurrentCategoryToBlueprintRecord( FBlueprintRecord& record ) const
{
	AssignCategoryAndSubcategoryToBlueprintRecord( record );
	// The place where an existing descriptor is listed now takes precedence over the records. If
	// it is listed nowhere, both pointers become null, whatever the records said.
	if( UKRBlueprintDescriptor* const Descriptor = FindBlueprintDescriptor( record.BlueprintName ) )
	{
		UKRBlueprintCategory* Category = nullptr;
		UKRBlueprintSubCategory* SubCategory = nullptr;
		GetBlueprintCategoryAndSubCategoryForDescriptor( Descriptor, Category, SubCategory );
		record.Category = Category;
		record.SubCategory = SubCategory;
	}
}

void AKRBlueprintSubsystem::FindSubcategoryAndAddBlueprintDescriptor( UKRBlueprintDescriptor* descriptor, const FBlueprintRecord& record )
{
	if( record.Category && record.SubCategory )
	{
		record.SubCategory->InsertBlueprintDescriptor( descriptor, record.Priority );
		return;
	}
	// Reached when either pointer is missing, so that a blueprint with an unknown place still
	// shows up in the menu.
	GetSubCategoryForUndefined()->AddBlueprintDescriptor( descriptor );
}

void AKRBlueprintSubsystem::ListUnlistedBlueprints()
{
	// Gathering the listed descriptors first leaves one set lookup for each descriptor below,
	// instead of a search through all sub-categories.
	TSet<const UKRBlueprintDescriptor*> Listed;
	for( const UKRBlueprintCategory* const Category : mAllBlueprintCategories )
	{
		for( const UKRBlueprintSubCategory* const SubCategory : Category->GetSubCategories() )
		{
			for( const UKRBlueprintDescriptor* const Descriptor : SubCategory->GetBlueprintDescriptors() )
			{
				Listed.Add( Descriptor );
			}
		}
	}
	for( UKRBlueprintDescriptor* const Descriptor : mAllBlueprintDescriptors )
	{
		if( !Listed.Contains( Descriptor ) )
		{
			GetSubCategoryForUndefined()->AddBlueprintDescriptor( Descriptor );
		}
	}
}

void AKRBlueprintSubsystem::RemoveBlueprintDescriptorFromSubCategory( UKRBlueprintDescriptor* descriptor )
{
	for( UKRBlueprintSubCategory* const SubCategory : mAllBlueprintSubCategories )
	{
		// The operator does not short-circuit, so the removal runs even if the flag is already
		// set, and a flag once set is not cleared by a sub-category that lacked the descriptor.
		mRecordDataIsDirty |= SubCategory->RemoveBlueprintDescriptor( descriptor );
	}
}

// Lists every descriptor where the records want it. It takes nothing out of a former sub-category,
// so it suits newly created categories.
void AKRBlueprintSubsystem::UpdateBlueprintCategoryPlacement()
{
	for( UKRBlueprintDescriptor* const Descriptor : mAllBlueprintDescriptors )
	{
		// The priority within the sub-category comes from the descriptor, while its category
		// pointers are replaced by the next call.
		FBlueprintRecord Record = Descriptor->GetDescriptorAsRecord();
		AssignCategoryAndSubcategoryToBlueprintRecord( Record );
		FindSubcategoryAndAddBlueprintDescriptor( Descriptor, Record );
	}
}

void AKRBlueprintSubsystem::GetBlueprintCategoryAndSubCategoryForDescriptor(
	UKRBlueprintDescriptor* descriptor, UKRBlueprintCategory*& out_category, UKRBlueprintSubCategory*& out_subCategory ) const
{
	out_category = nullptr;
	out_subCategory = nullptr;
	for( UKRBlueprintCategory* const Category : mAllBlueprintCategories )
	{
		for( UKRBlueprintSubCategory* const SubCategory : Category->GetSubCategories() )
		{
			if( SubCategory->ContainsBlueprintDescriptor( descriptor ) )
			{
				// The search goes on after a hit, so if a descriptor were listed twice, the last
				// place would be returned.
				out_category = Category;
				out_subCategory = SubCategory;
			}
		}
	}
}

void AKRBlueprintSubsystem::GetBlueprintCategoryAndSubCategoryByPrio(
	int32 categoryPrio, int32 subCategoryPrio, UKRBlueprintCategory*& out_category, UKRBlueprintSubCategory*& out_subCategory ) const
{
	// Here the numbers are plain positions in the lists. A negative or too large one leaves both
	// outputs untouched, so the caller should set them beforehand.
	if( !mAllBlueprintCategories.IsValidIndex( categoryPrio ) )
	{
		return;
	}
	UKRBlueprintCategory* const Category = mAllBlueprintCategories[ categoryPrio ];
	if( const TArray<UKRBlueprintSubCategory*> SubCategories = Category->GetSubCategories(); SubCategories.IsValidIndex( subCategoryPrio ) )
	{
		out_category = Category;
		out_subCategory = SubCategories[ subCategoryPrio ];
	}
}

void AKRBlueprintSubsystem::GetBlueprintCategoryAndSubCategoryByName(
	const FString& categoryName, const FString& subCategoryName, UKRBlueprintCategory*& out_category, UKRBlueprintSubCategory*& out_subCategory ) const
{
	// Works for both lists, though one holds object pointers and the other raw ones. An empty name
	// matches nothing. The result points into the list that was searched, so that list has to
	// outlive it.
	const auto FindByName = []( const auto& list, const FString& name )
	{
		return list.FindByPredicate(
			[ &name ]( const UKRCategory* category ) { return !name.IsEmpty() && category->GetCategoryNameFromInstanceAsString() == name; } );
	};
	const TObjectPtr<UKRBlueprintCategory>* const Category = FindByName( mAllBlueprintCategories, categoryName );
	// Without a category this is an empty list, the search below fails, and the null category is
	// not dereferenced. Both outputs are then left as they were.
	const TArray<UKRBlueprintSubCategory*> SubCategories = Category ? ( *Category )->GetSubCategories() : TArray<UKRBlueprintSubCategory*>();
	if( UKRBlueprintSubCategory* const* const SubCategory = FindByName( SubCategories, subCategoryName ) )
	{
		out_category = *Category;
		out_subCategory = *SubCategory;
	}
}
