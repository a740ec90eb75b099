/*
 * Replaces the global new and delete operators of this module so that they use FMemory. The new
 * forms go through Allocate and the delete forms through FMemory::Free, so both sides must be
 * replaced together: memory from one allocator must not be freed by another.
 */
#include "HAL/UnrealMemory.h"

#include <new>

// The module allocates through the engine, which uses the process's heap: memory may be freed on either side of the
// library's border. Sanitizers bring operators of their own.
#if !defined( WITH_SANITIZER )

namespace
{
	// C++ demands a non-null pointer even for zero bytes, so size 0 is raised to 1. Callers that
	// name no alignment get 16.
	void* Allocate( std::size_t Size, std::size_t Alignment = 16 ) { return FMemory::Malloc( Size ? Size : 1, uint32( Alignment ) ); }
}

void* operator new( std::size_t Size ) { return Allocate( Size ); }
// Forwards to the same Allocate as the throwing form; noexcept is part of the required signature.
void* operator new( std::size_t Size, const std::nothrow_t& ) noexcept { return Allocate( Size ); }
// The compiler picks this form for types aligned beyond the default, so the wanted alignment must
// reach the allocator.
void* operator new( std::size_t Size, std::align_val_t Alignment ) { return Allocate( Size, std::size_t( Alignment ) ); }
void* operator new( std::size_t Size, std::align_val_t Alignment, const std::nothrow_t& ) noexcept { return Allocate( Size, std::size_t( Alignment ) ); }
void* operator new[]( std::size_t Size ) { return Allocate( Size ); }
void* operator new[]( std::size_t Size, const std::nothrow_t& ) noexcept { return Allocate( Size ); }
void* operator new[]( std::size_t Size, std::align_val_t Alignment ) { return Allocate( Size, std::size_t( Alignment ) ); }
void* operator new[]( std::size_t Size, std::align_val_t Alignment, const std::nothrow_t& ) noexcept { return Allocate( Size, std::size_t( Alignment ) ); }

void operator delete( void* Memory ) noexcept { FMemory::Free( Memory ); }
// Size and alignment go unused in the delete forms, because FMemory::Free needs only the pointer.
void operator delete( void* Memory, std::size_t ) noexcept { FMemory::Free( Memory ); }
void operator delete( void* Memory, const std::nothrow_t& ) noexcept { FMemory::Free( Memory ); }
void operator delete( void* Memory, std::align_val_t ) noexcept { FMemory::Free( Memory ); }
void operator delete( void* Memory, std::size_t, std::align_val_t ) noexcept { FMemory::Free( Memory ); }
void operator delete( void* Memory, std::align_val_t, const std::nothrow_t& ) noexcept { FMemory::Free( Memory ); }
void operator delete[]( void* Memory ) noexcept { FMemory::Free( Memory ); }
void operator delete[]( void* Memory, std::size_t ) noexcept { FMemory::Free( Memory ); }
void operator delete[]( void* Memory, const std::nothrow_t& ) noexcept { FMemory::Free( Memory ); }
void operator delete[]( void* Memory, std::align_val_t ) noexcept { FMemory::Free( Memory ); }
void operator delete[]( void* Memory, std::size_t, std::align_val_t ) noexcept { FMemory::Free( Memory ); }
void operator delete[]( void* Memory, std::align_val_t, const std::nothrow_t& ) noexcept { FMemory::Free( Memory ); }

#endif
