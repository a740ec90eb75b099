#pragma once

#include "CoreMinimal.h"
#include "PixelFormat.h"

class UTexture2D;

/**
 * Packs four values into each pixel of a byte buffer, and uploads the buffer into a texture from which a material can place items.
 *
 * The caller owns the texture and the buffer. The format must be PF_A32B32G32R32F, PF_A16B16G16R16 or PF_B8G8R8A8. Game thread only.
 */
class TESSELLARIS_API KRConveyorItemRendererWriter
{
public:
	/** Creates the texture, and fills the buffer with zeros for twice as many pixels as the texture has. The name is not used. */
	static void SetupBuffer( UTexture2D*& out_texture, TArray<uint8>& out_buffer, EPixelFormat format, int32 width, int32 height, FName name );

	/** Replaces the texture by one of the same format, and cuts the buffer to its size or fills it up with zeros. The name is not used. */
	static void ResizeBuffer( UTexture2D*& out_texture, TArray<uint8>& out_buffer, int32 width, int32 height, FName name );

	/**
	 * Sets the whole buffer to zero, and then uploads it if asked to. The region is destination X and Y, followed by source X and Y.
	 * The renderer reads the buffer later, so it must stay unchanged until the upload is done.
	 */
	static void FlushBuffer( UTexture2D*& texture, TArray<uint8>& buffer, const FVector4& region, bool upload );

	/**
	 * Writes four values into a pixel, in the order of its channels in memory. Integer channels get the low bits of the truncated values.
	 * Writes nothing unless a pixel has 16, 8 or 4 bytes.
	 */
	static void PackValue( float a, float b, float c, float d, TArray<uint8>& buffer, int32 pixelIndex, int32 bytesPerPixel );
};
