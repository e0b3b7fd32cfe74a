// Reads the documents beside the page, so that it never stands still.
import 'pdfjs-dist/build/pdf.worker.min.mjs';
